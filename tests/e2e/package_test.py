"""The package that people install."""

import shutil
import subprocess
import unittest
from pathlib import Path

from desktop import Desktop
from webdriver import wait_for
from window_case import SAMPLE

ROOT = Path(__file__).parent.parent.parent


def contents(path):
    try:
        return path.read_bytes()
    except FileNotFoundError:  # a database's journal comes and goes
        return b""


class Package(unittest.TestCase):
    def setUp(self):
        self.desktop = Desktop()
        self.addCleanup(self.desktop.close)

    def test_its_program_runs_with_nothing_but_what_it_brings(self):
        subprocess.run([ROOT / "tools/package.sh"], check=True, stdout=subprocess.DEVNULL)
        installed = self.desktop.folder / "installed"
        subprocess.run(["dpkg-deb", "-x", ROOT / "build/orvanpdf.deb", installed], check=True)
        entry = (installed / "usr/share/applications/com.quenby.orvanpdf.desktop").read_text()
        self.assertIn("\nExec=orvanpdf %F\n", entry)
        # File managers hand over whatever is a PDF, also without the ending.
        document = self.desktop.folder / "contract"
        shutil.copy(SAMPLE, document)
        self.desktop.start(str(installed / "usr/bin/orvanpdf"), str(document))
        self.desktop.wait_for_window(".*OrvanPDF")
        kept = self.desktop.folder / "data/com.quenby.orvanpdf"
        wait_for("the file among the recent ones", lambda: any(
            b"c\0o\0n\0t\0r\0a\0c\0t\0" in contents(path)
            for path in kept.rglob("*.localstorage*")))


if __name__ == "__main__":
    unittest.main()
