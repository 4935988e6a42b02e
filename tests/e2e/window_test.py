"""Uses the program in its window, as people do."""

import contextlib
import shutil
import subprocess
import unittest
from pathlib import Path

from desktop import Desktop
from webdriver import DriverError, wait_for

SAMPLE = Path(__file__).parent.parent / "fixtures/sample.pdf"


def title_of(path):
    lines = subprocess.run(["pdfinfo", path], capture_output=True, text=True).stdout.splitlines()
    return next((line.split(None, 1)[1] for line in lines if line.startswith("Title:")), "")


class WindowTest(unittest.TestCase):
    def setUp(self):
        self.desktop = Desktop()
        self.addCleanup(self.desktop.close)
        self.file = self.desktop.folder / "contract.pdf"
        shutil.copy(SAMPLE, self.file)

    def open(self, *arguments):
        self.page = self.desktop.open(*arguments)
        return self.page

    def wait_for_picture(self, number):
        """Waits until the page of that number is drawn in the viewer."""
        wait_for(f"the picture of page {number}", lambda: self.page.run(
            """const picture = document.querySelector(
                   `[data-testid="viewer"] [data-page="${arguments[0]}"] img`);
               return picture?.complete && picture.naturalWidth""", number))

    def wait_for_end(self):
        def has_ended():
            try:
                self.page.run("return 1")
            except (DriverError, OSError):
                return True
        wait_for("the end of the program", has_ended)

    def edit_title(self, title):
        self.page.click("tool-properties")
        self.page.write("info-title", title)
        self.page.click("info-apply")

    def test_reads_a_document(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        width = page.run("return document.querySelector('[data-page=\"1\"] img').clientWidth")
        page.click("zoom-in")
        wait_for("a larger page", lambda: page.run(
            "return document.querySelector('[data-page=\"1\"] img').clientWidth") > width)
        page.run("""const viewer = document.querySelector('[data-testid="viewer"]');
                    viewer.scrollTop = viewer.scrollHeight""")
        self.wait_for_picture(2)
        wait_for("the page number", lambda: page.run(
            "return document.querySelector('[data-testid=\"page-number\"]').value") == "2")

    def test_edits_undoes_and_saves(self):
        page = self.open(self.file)
        self.edit_title("Ugovor o delu")
        page.wait('[data-testid="tab-unsaved"]')
        page.click("undo")
        page.wait_gone('[data-testid="tab-unsaved"]')
        page.click("redo")
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(title_of(self.file), "Ugovor o delu")

    def test_closing_asks_about_unsaved_changes(self):
        page = self.open(self.file)
        self.edit_title("Draft")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.request_close()
        page.click("dialog-cancel")
        page.wait_gone('[data-testid="dialog"]')
        self.desktop.request_close()
        with contextlib.suppress(DriverError):  # the program ends before the driver can answer
            page.click("dialog-discard")
        self.wait_for_end()
        self.assertEqual(title_of(self.file), "Sample")

    def test_password(self):
        subprocess.run(["qpdf", "--replace-input", "--encrypt", "tajna", "owner", "256", "--",
                        self.file], check=True)
        page = self.open(self.file)
        page.write("password", "wrong")
        page.click("dialog-confirm")
        page.wait('[data-testid="dialog-error"]')
        page.write("password", "tajna")
        page.click("dialog-confirm")
        self.wait_for_picture(1)

    def test_a_second_start_opens_its_file_here(self):
        page = self.open()
        page.wait('[data-testid="start-page"]')
        second = self.desktop.run("contract.pdf", cwd=self.desktop.folder)
        self.assertEqual(second.returncode, 0, second.stderr)
        self.wait_for_picture(1)

    def test_a_damaged_file_is_named(self):
        self.file.write_text("not a PDF")
        page = self.open(self.file)
        page.wait('[data-testid="notice"]')
        self.assertIn("This file appears to be damaged", page.text('[data-testid="notice"]'))


if __name__ == "__main__":
    unittest.main()
