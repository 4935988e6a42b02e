"""What the tests of the window share: a desktop, a document, and words for what users do."""

import shutil
import subprocess
import unittest
from pathlib import Path

from desktop import Desktop
from webdriver import DriverError, wait_for

SAMPLE = Path(__file__).parent.parent / "fixtures/sample.pdf"


def pdf_info(path, name):
    lines = subprocess.run(["pdfinfo", path], capture_output=True, text=True).stdout.splitlines()
    return dict(line.split(":", 1) for line in lines).get(name, "").strip()


class WindowCase(unittest.TestCase):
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

    def wait_for_page_number(self, number):
        wait_for(f"page {number}", lambda: self.page.run(
            "return document.querySelector('[data-testid=\"page-number\"]').value") == number)

    def wait_for_end(self):
        def has_ended():
            try:
                self.page.run("return 1")
            except (DriverError, OSError):
                return True
        wait_for("the end of the program", has_ended)

    def use_tool(self, group, name):
        self.page.click(f"tools-{group}")
        self.page.click(f"tool-{name}")

    def edit_title(self, title):
        self.use_tool("edit", "properties")
        self.page.write("info-title", title)
        self.page.click("info-apply")
        self.page.wait('[data-testid="tab-unsaved"]')
