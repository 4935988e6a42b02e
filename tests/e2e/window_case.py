"""What the tests of the window share: a desktop, a document, and words for what users do."""

import os
import re
import shutil
import signal
import subprocess
import unittest
from pathlib import Path

from desktop import Desktop
from webdriver import DriverError, wait_for

SAMPLE = Path(__file__).parent.parent / "fixtures/sample.pdf"

PAGE = '.viewer [data-page="{}"]'


def pdf_info(path, name):
    lines = subprocess.run(["pdfinfo", path], capture_output=True, text=True).stdout.splitlines()
    return dict(line.split(":", 1) for line in lines).get(name, "").strip()


def numbered_pages(count):
    pages = "".join(f"{3 + index} 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 {301 + index} 400]>> "
                    "endobj\n" for index in range(count))
    kids = " ".join(f"{3 + index} 0 R" for index in range(count))
    return (f"%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
            f"2 0 obj <</Type/Pages/Count {count}/Kids[{kids}]>> endobj\n{pages}"
            "trailer <</Root 1 0 R>>\n%%EOF\n").encode()


def page_numbers(path):
    """Which of those pages the file has, in order."""
    sizes = subprocess.run(["pdfinfo", "-l", "999", path], capture_output=True, text=True).stdout
    return [int(width) - 300 for width in re.findall(r"Page +\d+ size: +(\d+)", sizes)]


def pages_of_text(*pages):
    """A PDF whose pages show these lines in Helvetica, from the top."""
    kids = " ".join(f"{4 + 2 * index} 0 R" for index in range(len(pages)))
    objects = ["<</Type/Catalog/Pages 2 0 R>>",
               f"<</Type/Pages/Count {len(pages)}/Kids[{kids}]/MediaBox[0 0 400 300]>>",
               "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"]
    for index, lines in enumerate(pages):
        shown = "".join(f"BT /F 14 Tf 40 {250 - 60 * line} Td ({text}) Tj ET\n"
                        for line, text in enumerate(lines))
        objects += [f"<</Type/Page/Parent 2 0 R/Contents {5 + 2 * index} 0 R"
                    "/Resources<</Font<</F 3 0 R>>>>>>",
                    f"<</Length {len(shown)}>>stream\n{shown}endstream"]
    body = "".join(f"{number} 0 obj {content}\nendobj\n"
                   for number, content in enumerate(objects, 1))
    return f"%PDF-1.4\n{body}trailer <</Root 1 0 R>>\n%%EOF\n".encode("latin-1")


def with_table(pdf):
    """The same with the cross-reference table that a sound file has: others are mended when saved."""
    body = pdf[:pdf.index(b"trailer")]
    starts = [match.start() for match in re.finditer(rb"^\d+ 0 obj", body, re.MULTILINE)]
    rows = b"0000000000 65535 f \n" + b"".join(b"%010d 00000 n \n" % start for start in starts)
    return body + b"xref\n0 %d\n%strailer <</Root 1 0 R/Size %d>>\nstartxref\n%d\n%%%%EOF\n" % (
        len(starts) + 1, rows, len(starts) + 1, len(body))


class WindowCase(unittest.TestCase):
    def setUp(self):
        self.desktop = Desktop()
        self.addCleanup(self.desktop.close)
        self.file = self.desktop.folder / "contract.pdf"
        shutil.copy(SAMPLE, self.file)

    def open(self, *arguments):
        self.page = self.desktop.open(*arguments)
        return self.page

    def middle_of(self, selector):
        self.page.wait(selector)
        return self.page.run(
            """const box = document.querySelector(arguments[0]).getBoundingClientRect();
               return [box.left + box.width / 2, box.top + box.height / 2]""", selector)

    def place_on(self, number, x, y):
        """In the window, of a point of a page 400 wide, counted from its top left corner."""
        left, top, scale = self.page.run(
            """const box = document.querySelector(arguments[0]).getBoundingClientRect();
               return [box.left, box.top, box.width / 400]""", PAGE.format(number))
        return round(left + x * scale), round(top + y * scale)

    def click_with_mouse(self, selector, button=1):
        """As people do it: the focus and what the mouse does beside clicking count as well."""
        self.desktop.click(*self.middle_of(selector), button)

    def press_in_page(self, *keys):
        """Until the page has seen them, however busy it is."""
        self.page.run("""window.keysUp = 0;
                         window.countKey ??= () => window.keysUp++;
                         addEventListener('keyup', window.countKey, true)""")
        self.desktop.press(*keys)
        released = sum(len(key.split("+")) for key in keys)
        wait_for(f"{keys} to arrive", lambda: self.page.run("return keysUp") >= released)

    def fill_with_pages(self, count):
        """Makes the file one of so many pages, each a point wider than the one before it."""
        self.file.write_bytes(numbered_pages(count))

    def wait_for_picture(self, number):
        """Waits until the page of that number is drawn in the viewer."""
        wait_for(f"the picture of page {number}", lambda: self.page.run(
            """const picture = document.querySelector(
                   `[data-testid="viewer"] [data-page="${arguments[0]}"] img`);
               return picture?.complete && picture.naturalWidth""", number))

    def wait_for_page_number(self, number):
        wait_for(f"page {number}", lambda: self.page.run(
            "return document.querySelector('[data-testid=\"page-number\"]').value") == number)

    def wait_for_notice(self, words):
        wait_for(f"the notice {words}", lambda: words in self.page.text(".notices"))

    def wait_for_end(self):
        def has_ended():
            try:
                self.page.run("return 1")
            except (DriverError, OSError):
                return True
        wait_for("the end of the program", has_ended)

    def save_in_new_page(self):
        """After a crash, until it asks for a place: the driver does not know that page."""
        def asks():
            self.desktop.press("ctrl+s")
            try:
                return self.desktop.find_window("Save")
            except subprocess.CalledProcessError:
                return None
        wait_for("the question for a place", asks)

    def confirm_place(self, path):
        def confirm():  # the dialog takes no answer while it looks for completions
            self.desktop.press("Return")
            return path.exists()
        wait_for(str(path), confirm)
        return path

    def use_tool(self, group, name):
        self.page.click(f"tools-{group}")
        self.page.click(f"tool-{name}")

    def use_drawing_tool(self, kind):
        if not self.page.count(f'[data-testid="draw-{kind}"]'):
            self.page.click("tool-comments")
        self.page.click(f"draw-{kind}")
        self.page.wait(f'[data-testid="draw-{kind}"][aria-pressed="true"]')

    def edit_title(self, title):
        self.use_tool("edit", "properties")
        self.page.write("info-title", title)
        self.desktop.press("Return")
        self.page.wait('[data-testid="tab-unsaved"]')

    def save_with_keys(self):
        """The mark of unsaved changes may come only after the keys were pressed."""
        before = self.file.stat().st_mtime_ns
        self.desktop.press("ctrl+s")
        wait_for("the saved file", lambda: self.file.stat().st_mtime_ns != before)
        self.page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(subprocess.run(["qpdf", "--check", self.file], capture_output=True).returncode, 0)

    def choose_certificate(self, path):
        """The one of the last time, which the window remembers; its password it does not."""
        self.page.run("""localStorage.setItem('signing-certificate', 'file:' + arguments[0]);
                         setTimeout(() => location.reload())""", str(path))
        self.page.wait_gone('[data-testid="certificate-file"]')
        self.page.click("tool-sign")
        self.page.click("certificate")
        self.page.write("certificate-password", "wrong")
        self.page.click("dialog-confirm")
        self.page.wait('[data-testid="dialog-error"]')
        self.page.write("certificate-password", "secret")
        self.page.click("dialog-confirm")
        self.page.wait_gone("dialog")

    def end_page_process(self):
        """As want of memory or a fault would."""
        home = f"HOME={self.desktop.folder}".encode()
        for process in Path("/proc").glob("[0-9]*"):
            try:
                if ((process / "comm").read_text().startswith("WebKitWebProces")
                        and home in (process / "environ").read_bytes().split(b"\0")):
                    # The web view ends the program if its process goes before they have spoken,
                    # which is when that gets its further threads.
                    wait_for("the page's process",
                             lambda: len(list((process / "task").iterdir())) > 4)
                    os.kill(int(process.name), signal.SIGKILL)
            except OSError:  # somebody else's, or gone
                continue
