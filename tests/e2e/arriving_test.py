"""Files that come into the running window, and where they go."""

import shutil
import subprocess

from webdriver import wait_for
from window_case import WindowCase, page_numbers, pages_of_text


class Arriving(WindowCase):
    def setUp(self):
        super().setUp()
        self.other = self.desktop.folder / "other.pdf"
        shutil.copy(self.file, self.other)
        self.fill_with_pages(5)

    def wait_for_active(self, name):
        wait_for(f"{name} in front", lambda: self.page.text(".tab.active .tab-name") == name)

    def test_dropped_between_thumbnails_they_are_inserted_there(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        x, y = self.middle_of('[data-testid="thumbnail"][data-page="2"] span')
        self.desktop.drop([self.other], x, y)
        page.wait('[data-testid="tab-unsaved"]')
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual([number for number in page_numbers(self.file) if number <= 5],
                         [1, 2, 3, 4, 5])
        self.assertGreater(page_numbers(self.file)[2], 5)

    def test_larger_text_does_not_move_where_they_land(self):
        self.desktop.environment["GDK_DPI_SCALE"] = "1.5"
        page = self.open(self.file)
        self.wait_for_picture(1)
        x, y = self.middle_of('[data-testid="thumbnail"][data-page="2"] span')
        self.desktop.drop([self.other], 1.5 * x, 1.5 * y)
        page.wait('[data-testid="tab-unsaved"]')
        self.save_with_keys()
        self.assertGreater(page_numbers(self.file)[2], 5)

    def test_from_a_tab_comes_what_that_shows(self):
        page = self.open(self.file, self.other)
        self.wait_for_active("other.pdf")
        self.wait_for_picture(1)
        page.click("delete-pages")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+Tab")
        self.wait_for_active("contract.pdf")
        x, y = self.middle_of('[data-testid="thumbnail"][data-page="2"] span')
        self.desktop.drop([self.other], x, y)
        wait_for("both changes", lambda: page.count('[data-testid="tab-unsaved"]') == 2)
        page.click("save")
        wait_for("the saving", lambda: page.count('[data-testid="tab-unsaved"]') == 1)
        self.assertEqual(len(page_numbers(self.file)), 5 + len(page_numbers(self.other)) - 1)

    def test_one_that_was_cut_off_is_not_inserted_without_a_word(self):
        self.other.write_bytes(pages_of_text(["one"], ["two"]).split(b"7 0 obj")[0])
        page = self.open(self.file)
        self.wait_for_picture(1)
        x, y = self.middle_of('[data-testid="thumbnail"][data-page="2"] span')
        self.desktop.drop([self.other], x, y)
        alert = '[data-testid="notice"][role=alert]'
        page.wait(alert)
        self.assertIn("The end of “other.pdf” is missing", page.text(alert))

    def test_dropped_on_the_dialog_for_combining_they_go_into_its_list(self):
        page = self.open()
        page.click("start-combine")
        page.wait('[data-testid="dialog"]')
        self.desktop.drop([self.file, self.other], 700, 60)
        wait_for("the list", lambda: page.count(".combine-list li") == 2)
        self.assertEqual(page.count('[data-testid="tab"]'), 0)

    def test_who_types_a_password_sees_that_file(self):
        subprocess.run(["qpdf", "--replace-input", "--encrypt", "tajna", "owner", "256", "--",
                        self.other], check=True)
        page = self.open(self.other, self.file)
        self.wait_for_active("contract.pdf")
        page.write("password", "tajna")
        page.click("dialog-confirm")
        self.wait_for_active("other.pdf")

    def test_opened_while_organising_they_show_a_page(self):
        page = self.open(self.file)
        page.click("organise-pages")
        page.wait_gone('[data-testid="viewer"]')
        self.desktop.run(str(self.other))
        self.wait_for_active("other.pdf")
        self.wait_for_picture(1)
