"""New documents: where they come from, and that they aren't lost before they are saved."""

import subprocess
import tempfile
from pathlib import Path

from webdriver import wait_for
from window_case import WindowCase, pdf_info


class Creating(WindowCase):
    def setUp(self):
        super().setUp()
        self.temporary = Path(tempfile.mkdtemp(dir=self.desktop.folder))
        self.desktop.environment["TMPDIR"] = str(self.temporary)

    def temporary_files(self):
        return list(self.temporary.glob("orvanpdf-create-*"))

    def wait_for_tab(self, name):
        wait_for(f"the tab {name}", lambda: self.page.text(".tab.active .tab-name") == name)
        self.page.wait('[data-testid="tab-unsaved"]')

    def save_as(self, name):
        """Answers the file, which lies in the home folder."""
        self.desktop.wait_for_window("Save")
        self.desktop.press("ctrl+a")
        self.desktop.type(name)
        return self.confirm_saving(name)

    def confirm_saving(self, name):
        path = self.desktop.folder / f"{name}.pdf"

        def confirm():  # the dialog takes no answer while it looks for completions
            self.desktop.press("Return")
            return path.exists()
        wait_for(str(path), confirm)
        return path

    def test_a_blank_page_is_unsaved_work(self):
        page = self.open()
        page.wait('[data-testid="start-page"]')
        self.desktop.press("ctrl+n")
        page.wait('[data-testid="dialog"]')
        self.desktop.press("Right")  # from A4 to Letter
        self.desktop.press("Return")
        self.wait_for_tab("Untitled")
        self.assertEqual(len(self.temporary_files()), 1)
        page.click("tab-close")
        page.click("dialog-confirm")
        saved = self.save_as("letter")
        page.wait('[data-testid="recent-file"]')
        self.assertEqual(page.count('[data-testid="recent-file"]'), 1)
        self.assertIn("letter", pdf_info(saved, "Page size"))
        self.assertEqual(self.temporary_files(), [])

    def test_is_there_again_after_a_crash(self):
        page = self.open()
        page.click("start-create")
        page.click("dialog-confirm")
        self.wait_for_tab("Untitled")
        self.end_page_process()

        def asks_for_a_place():  # the driver does not know the new page
            self.desktop.press("ctrl+s")
            try:
                return self.desktop.find_window("Save")
            except subprocess.CalledProcessError:
                return None
        wait_for("the question for a place", asks_for_a_place)
        self.assertIn("A4", pdf_info(self.confirm_saving("Untitled"), "Page size"))

    def test_thrown_away_it_leaves_nothing(self):
        page = self.open()
        for _ in range(2):
            page.click("home-tab")
            page.click("start-create")
            page.click("dialog-confirm")
            self.wait_for_tab("Untitled")
        page.click("tab-close")
        page.click("dialog-discard")
        wait_for("one file fewer", lambda: len(self.temporary_files()) == 1)
        self.desktop.press("ctrl+q")
        page.click("dialog-discard")
        self.wait_for_end()
        self.assertEqual(self.temporary_files(), [])

    def test_pictures_that_are_dropped(self):
        pictures = [self.desktop.folder / f"{name}.png" for name in ("shore", "hills")]
        for picture in pictures:
            subprocess.run(["convert", "-size", "400x200", "gradient:", picture], check=True)
        page = self.open()
        page.wait('[data-testid="start-page"]')
        self.desktop.drop(pictures[:1], 700, 400)
        self.wait_for_tab("shore")
        page.click("save")
        self.assertIn("300 x 150", pdf_info(self.save_as("beach"), "Page size"))
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page.text(".tab.active .tab-name"), "beach.pdf")
        self.assertEqual(self.temporary_files(), [])
        self.desktop.drop(pictures, 700, 400)
        wait_for("both in the list", lambda: page.count(".combine-list li") == 2)
