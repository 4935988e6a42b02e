import contextlib

from webdriver import DriverError, wait_for
from window_case import WindowCase, numbered_pages, page_numbers, pdf_info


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

    def test_saves_what_is_being_typed(self):
        page = self.open(self.file)
        self.use_tool("edit", "properties")
        page.wait('[data-testid="info-title"]')
        page.run("document.querySelector('[data-testid=\"info-title\"]').select()")
        self.desktop.type("Lease")
        self.desktop.press("ctrl+s")
        wait_for("the title", lambda: pdf_info(self.file, "Title") == "Lease")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.desktop.type(" 2")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("Tab")
        self.desktop.type("Ana")
        wait_for("the keys", lambda: page.run("return document.activeElement.value") == "Ana")
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual([pdf_info(self.file, name) for name in ("Title", "Author")],
                         ["Lease 2", "Ana"])

    def test_asks_before_it_replaces_a_file_that_has_changed(self):
        page = self.open(self.file)
        self.edit_title("Mine")
        self.file.write_bytes(numbered_pages(3))
        theirs = self.file.read_bytes()
        page.click("save")
        page.click("dialog-cancel")
        page.wait_gone('[data-testid="dialog"]')
        self.assertEqual(self.file.read_bytes(), theirs)
        page.wait('[data-testid="tab-unsaved"]')

        page.click("save")
        page.click("dialog-confirm")
        self.desktop.wait_for_window("Save")
        self.desktop.press("ctrl+a")
        self.desktop.type("mine")
        copy = self.desktop.folder / "mine.pdf"

        def confirm():  # the dialog takes no answer while it looks for completions
            self.desktop.press("Return")
            return copy.exists()
        wait_for("the copy", confirm)
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(self.file.read_bytes(), theirs)
        self.assertEqual(pdf_info(copy, "Title"), "Mine")

        copy.write_bytes(theirs)
        page.write("info-title", "Mine again")
        page.click("save")
        page.click("dialog-discard")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(pdf_info(copy, "Title"), "Mine again")

    def test_rotates_a_page(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("thumbnail")
        page.click("rotate-right")
        page.wait('[data-testid="tab-unsaved"]')
        page.click("undo")
        page.wait_gone('[data-testid="tab-unsaved"]')
        page.click("redo")
        page.click("save")  # also when the page is still turning
        wait_for("the turned page on the disk", lambda: pdf_info(self.file, "Page rot") == "90")

    def test_quick_repeated_keys_hit_no_other_page(self):
        self.fill_with_pages(6)
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("thumbnail")
        page.run("document.querySelector('[data-testid=\"thumbnails\"]').focus()")
        self.desktop.press("Delete", "Delete", "Delete")
        wait_for("three pages less", lambda: page.text('[data-testid="page-count"]') == "of 3")
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page_numbers(self.file), [4, 5, 6])

    def test_undo_shows_the_page_it_brings_back(self):
        self.fill_with_pages(6)
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("thumbnail")
        page.click("delete-pages")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+End")
        self.wait_for_page_number("5")
        page.click("undo")
        self.wait_for_page_number("1")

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

    def test_saving_under_another_name_goes_on_with_that_file(self):
        page = self.open(self.file)
        copy = self.desktop.folder / "copy.pdf"
        self.edit_title("First")
        self.desktop.press("ctrl+shift+s")
        self.desktop.wait_for_window("Save")
        self.desktop.press("ctrl+a")
        self.desktop.type("copy")

        def confirm():  # the dialog takes no answer while it looks for completions
            self.desktop.press("Return")
            return copy.exists()
        wait_for("the copy", confirm)
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page.text('[data-testid="tab"]'), "copy.pdf")

        page.write("info-title", "Second")
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual([pdf_info(file, "Title") for file in (self.file, copy)],
                         ["Sample", "Second"])
        self.desktop.run("./copy.pdf", cwd=self.desktop.folder)
        self.assertEqual(page.count('[data-testid="tab"]'), 1)
