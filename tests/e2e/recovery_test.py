from webdriver import wait_for
from window_case import WindowCase, pdf_info


class Recovery(WindowCase):
    """The process that shows the page may end at any time: for want of memory, or by a fault."""

    def wait_for_info(self, name, value):
        """Saves until the file says so: the new page takes a moment, and the driver does not know it."""
        def is_saved():
            self.desktop.press("ctrl+s")
            return pdf_info(self.file, name) == value
        wait_for(f"{name} {value}", is_saved)

    def test_nothing_is_lost_with_the_page(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("thumbnail")
        page.click("rotate-right")
        page.wait('[data-testid="tab-unsaved"]')
        self.edit_title("Ugovor")
        self.assertEqual(pdf_info(self.file, "Page rot"), "0")

        self.end_page_process()
        self.wait_for_info("Page rot", "90")
        self.assertEqual(pdf_info(self.file, "Title"), "Ugovor")
        self.desktop.press("ctrl+z")
        self.desktop.press("ctrl+z")
        self.wait_for_info("Page rot", "0")
        self.assertEqual(pdf_info(self.file, "Title"), "Sample")
