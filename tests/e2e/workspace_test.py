import shutil

from webdriver import wait_for
from window_case import WindowCase


class Workspace(WindowCase):
    def test_escape_ends_one_thing_at_a_time(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "properties")
        page.wait('[data-testid="info-title"]:focus')
        self.desktop.press("Escape")
        page.wait('[data-testid="viewer"]:focus')
        self.assertEqual(page.count(".tool-panel"), 1)
        self.desktop.press("Escape")
        page.wait_gone(".tool-panel")

    def test_a_narrow_window_makes_room_for_a_tool(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.resize_window("contract.pdf – OrvanPDF", 900, 600)
        page.wait('[data-testid="thumbnails"]')
        self.use_tool("edit", "properties")
        page.wait_gone('[data-testid="thumbnails"]')
        # Between two sides no page could be read.
        page.click("side-pages")
        page.wait('[data-testid="thumbnails"]')
        page.wait_gone(".tool-panel")
        page.click("side-pages")
        self.use_tool("edit", "properties")
        page.click("close-tool")
        page.wait_gone(".tool-panel")
        page.wait('[data-testid="viewer"]:focus')
        self.assertEqual(page.count('[data-testid="thumbnails"]'), 0)

    def test_the_tab_being_read_is_in_sight(self):
        files = [self.desktop.folder / f"{number}.pdf" for number in range(14)]
        for file in files:
            shutil.copy(self.file, file)
        page = self.open(*files)

        def is_in_sight(selector):
            return page.run("""const element = document.querySelector(arguments[0]);
                if (!element) return false;
                const { left, right, top } = element.getBoundingClientRect();
                return [left + 5, right - 5].every((x) =>
                    element.contains(document.elementFromPoint(x, top + 15)));""", selector)
        wait_for("all tabs", lambda: page.count('[data-testid="tab"]') == len(files))
        wait_for("the last tab", lambda: is_in_sight(".tab.active"))
        self.assertTrue(is_in_sight(".tabs > .button"))
        self.desktop.press("ctrl+Tab")
        wait_for("the first document", lambda: page.text(".tab.active [role=tab]") == "0.pdf")
        wait_for("the first tab", lambda: is_in_sight(".tab.active"))

    def test_cropping_ends_with_its_document(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "crop")
        page.wait('[data-testid="crop-apply"]')
        other = self.desktop.folder / "other.pdf"
        shutil.copy(self.file, other)
        self.desktop.run(str(other))
        page.wait_gone(".tool-panel")

    def test_tab_stays_in_a_dialog(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("convert", "compress")
        page.wait('dialog [type=submit]')
        page.run("document.querySelector('dialog [type=submit]').focus()")
        self.desktop.press("Tab")
        page.wait("dialog .dialog-body :focus")
        self.desktop.press("shift+Tab")
        page.wait("dialog [type=submit]:focus")
