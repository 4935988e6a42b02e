import subprocess
import time

from desktop import PROGRAM
from webdriver import wait_for
from window_case import WindowCase, numbered_pages, pdf_info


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

    def test_files_given_at_start_open_though_the_page_ends_meanwhile(self):
        self.file.write_bytes(numbered_pages(20000))
        # Before the page has come, and while it waits for the file.
        for seconds in (0, 0.2):
            with self.subTest(seconds=seconds):
                program = self.desktop.start(str(PROGRAM), str(self.file))
                self.desktop.wait_for_window("OrvanPDF")
                time.sleep(seconds)
                self.end_page_process()
                self.desktop.wait_for_window("contract.pdf – OrvanPDF")
                program.terminate()
                program.wait()

    def test_a_protected_file_asks_for_its_password_again(self):
        locked = self.desktop.folder / "locked.pdf"
        subprocess.run(["qpdf", "--encrypt", "secret", "owner", "256", "--", self.file, locked], check=True)
        page = self.open(locked)
        page.wait('[data-testid="password"]')
        self.end_page_process()

        def opens():
            self.desktop.type("secret")
            self.desktop.press("Return")
            try:
                return self.desktop.find_window("locked.pdf – OrvanPDF")
            except subprocess.CalledProcessError:
                self.desktop.press("ctrl+a")
        wait_for("the document", opens)
