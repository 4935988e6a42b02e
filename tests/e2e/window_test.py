from webdriver import wait_for
from window_case import WindowCase


class Window(WindowCase):
    def test_names_its_document(self):
        page = self.open(self.file)
        self.desktop.wait_for_window("contract.pdf – OrvanPDF")
        page.click("tab-close")
        self.desktop.wait_for_window(".*OrvanPDF")

    def test_keeps_its_size(self):
        def size():
            return page.run("return [innerWidth, innerHeight]")
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.resize_window("contract.pdf – OrvanPDF", 1010, 710)
        wait_for("the new size", lambda: size() == [1010, 710])
        self.desktop.press("ctrl+q")
        self.wait_for_end()
        page = self.open()
        page.wait('[data-testid="start-page"]')
        self.assertEqual(size(), [1010, 710])

    def test_is_dark_where_the_desktop_is(self):
        settings = self.desktop.folder / "config/gtk-3.0/settings.ini"
        settings.parent.mkdir(parents=True)
        settings.write_text("[Settings]\ngtk-application-prefer-dark-theme=1\n")
        page = self.open()
        page.wait('[data-testid="start-page"]')
        self.assertTrue(page.run("return matchMedia('(prefers-color-scheme: dark)').matches"))
