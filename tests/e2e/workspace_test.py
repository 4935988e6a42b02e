from window_case import WindowCase


class Workspace(WindowCase):
    def test_escape_ends_one_thing_at_a_time(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "properties")
        page.wait('[data-testid="info-title"]')
        page.run("document.querySelector('[data-testid=\"info-title\"]').focus()")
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
        page.click("side-pages")
        page.wait('[data-testid="thumbnails"]')
        self.assertEqual(page.count(".tool-panel"), 1)
        page.click("side-pages")
        page.click("close-tool")
        page.wait_gone(".tool-panel")
        self.assertEqual(page.count('[data-testid="thumbnails"]'), 0)
