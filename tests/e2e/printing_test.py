import os
import subprocess

from webdriver import wait_for
from window_case import WindowCase, numbered_pages, page_numbers

# In place of the print service's own tools.
LPSTAT = """#!/bin/sh
case $1 in
-d) echo 'system default destination: Office' ;;
-p) echo 'printer Attic disabled since today -'; echo 'printer Office is idle.  enabled' ;;
esac
"""
LPOPTIONS = """#!/bin/sh
echo 'PageSize/Media Size: A4 *Letter'
"""
LP = """#!/bin/sh
for last; do :; done
cp "$last" "$HOME/printed.pdf"
echo "$@" > "$HOME/job.part" && mv "$HOME/job.part" "$HOME/job"
"""


class Printing(WindowCase):
    def setUp(self):
        super().setUp()
        tools = self.desktop.folder / "print-tools"
        tools.mkdir()
        for name, script in (("lpstat", LPSTAT), ("lpoptions", LPOPTIONS), ("lp", LP)):
            (tools / name).write_text(script)
            (tools / name).chmod(0o755)
        self.desktop.environment["PATH"] = f"{tools}:{os.environ['PATH']}"
        self.desktop.environment["TMPDIR"] = str(tools)
        self.tools = tools
        self.file.write_bytes(numbered_pages(4))

    def test_chosen_pages_reach_the_printer(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.press("ctrl+p")
        page.wait('[data-testid="print-printer"]')
        page.write("print-pages", "2-3")
        page.wait(".print-sheet img")
        # Nobody has paper of the size of these pages.
        wait_for("the printer's paper", lambda: page.run(
            "return document.querySelector('[data-testid=print-paper]').value") == "letter")
        self.desktop.press("Return")
        job = self.desktop.folder / "job"
        wait_for("the job", job.exists)
        words = job.read_text()
        self.assertIn("-d Office", words)
        self.assertIn("-P 2,3", words)
        self.assertIn("media=Letter", words)
        self.assertEqual(page_numbers(self.desktop.folder / "printed.pdf"), [1, 2, 3, 4])
        subprocess.run(["qpdf", "--check", self.desktop.folder / "printed.pdf"], check=True,
                       capture_output=True)
        page.wait_gone('[data-testid="dialog"]')
        wait_for("the end of the copies", lambda: not list(self.tools.glob("orvanpdf-*")))

    def test_nothing_is_printed_with_a_number_out_of_range(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.press("ctrl+p")
        page.wait('[data-testid="print-printer"]')
        page.wait(".print-sheet img")
        page.write("print-copies", "1000")
        page.click("dialog-confirm")
        page.wait('[data-testid="print-copies"][aria-invalid="true"]:focus')
        self.assertFalse((self.desktop.folder / "job").exists())
        page.write("print-copies", "2")
        self.desktop.press("Return")
        job = self.desktop.folder / "job"
        wait_for("the job", job.exists)
        self.assertIn("-n 2 ", job.read_text())
