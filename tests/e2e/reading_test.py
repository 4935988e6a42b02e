import subprocess

from webdriver import wait_for
from window_case import WindowCase


class Reading(WindowCase):
    def test_scrolls_and_zooms(self):
        page = self.open(self.file)
        self.wait_for_picture(1)

        def width():
            return page.run("return document.querySelector('[data-page=\"1\"] img').clientWidth")
        former = width()
        page.click("zoom-in")
        wait_for("a larger page", lambda: width() > former)

        page.run("""const viewer = document.querySelector('[data-testid="viewer"]');
                    viewer.scrollTop = viewer.scrollHeight""")
        self.wait_for_picture(2)
        self.wait_for_page_number("2")

    def test_asks_for_the_password(self):
        subprocess.run(["qpdf", "--replace-input", "--encrypt", "tajna", "owner", "256", "--",
                        self.file], check=True)
        page = self.open(self.file)
        page.write("password", "wrong")
        page.click("dialog-confirm")
        page.wait('[data-testid="dialog-error"]')
        page.write("password", "tajna")
        page.click("dialog-confirm")
        self.wait_for_picture(1)

    def test_says_what_is_wrong_with_a_file(self):
        self.file.write_text("not a PDF")
        page = self.open(self.file)
        page.wait('[data-testid="notice"]')
        self.assertIn("This file appears to be damaged", page.text('[data-testid="notice"]'))
