import contextlib

from webdriver import DriverError
from window_case import WindowCase, pdf_info


class Editing(WindowCase):
    def test_undoes_and_saves(self):
        page = self.open(self.file)
        self.edit_title("Ugovor o delu")
        page.click("undo")
        page.wait_gone('[data-testid="tab-unsaved"]')
        page.click("redo")
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(pdf_info(self.file, "Title"), "Ugovor o delu")

    def test_rotates_a_page(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("thumbnail")
        page.click("rotate-right")
        page.wait('[data-testid="tab-unsaved"]')
        page.click("undo")
        page.wait_gone('[data-testid="tab-unsaved"]')
        page.click("redo")
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(pdf_info(self.file, "Page rot"), "90")

    def test_closing_asks_about_unsaved_changes(self):
        page = self.open(self.file)
        self.edit_title("Draft")
        self.desktop.request_close()
        page.click("dialog-cancel")
        page.wait_gone('[data-testid="dialog"]')
        self.desktop.request_close()
        with contextlib.suppress(DriverError):  # the program ends before the driver can answer
            page.click("dialog-discard")
        self.wait_for_end()
        self.assertEqual(pdf_info(self.file, "Title"), "Sample")
