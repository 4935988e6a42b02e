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

    def test_looks_as_people_have_set_up_their_desktop(self):
        settings = self.desktop.folder / "config/gtk-3.0/settings.ini"
        settings.parent.mkdir(parents=True)

        def look(setting):
            settings.write_text("[Settings]\n" + setting)
            page = self.open()
            page.wait('[data-testid="start-page"]')
            result = page.run("""return ['color-scheme: dark', 'contrast: more'].map(
                                     (wish) => matchMedia(`(prefers-${wish})`).matches)""")
            self.desktop.press("ctrl+q")
            self.wait_for_end()
            return result

        for setting, is_dark, is_high_contrast in [
                ("gtk-application-prefer-dark-theme=1", True, False),
                ("gtk-theme-name=HighContrast", False, True),
                ("gtk-theme-name=HighContrastInverse", True, True)]:
            with self.subTest(setting):
                self.assertEqual(look(setting), [is_dark, is_high_contrast])
        self.desktop.prefer(colour_scheme=1, contrast=1)
        self.assertEqual(look(""), [True, True])

    def test_shows_pages_pixel_for_pixel_where_text_is_larger(self):
        for ratio in (1.25, 1.5):
            with self.subTest(ratio):
                self.desktop.environment["GDK_DPI_SCALE"] = str(ratio)
                page = self.open(self.file)
                self.wait_for_picture(1)
                left, top, width, drawn = page.run("""
                    const picture = document.querySelector('.viewer [data-page="1"] img');
                    const { left, top } = picture.getBoundingClientRect();
                    const pixels = new OffscreenCanvas(picture.naturalWidth, 200).getContext('2d');
                    pixels.drawImage(picture, 0, 0);
                    const { data } = pixels.getImageData(0, 0, picture.naturalWidth, 200);
                    return [left, top, picture.naturalWidth, [...data]]""")
                colours = list(zip(drawn[::4], drawn[1::4], drawn[2::4]))
                rows = [colours[start:start + width] for start in range(0, len(colours), width)]
                self.assertGreater(len(set(colours)), 20)
                wait_for("the same on the screen", lambda: rows == list(
                    self.desktop.seen(ratio * left, ratio * top, width, len(rows))))
                self.desktop.press("ctrl+q")
                self.wait_for_end()
