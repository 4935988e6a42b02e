import stat

from webdriver import wait_for
from window_case import WindowCase


def pages_with(annotations, count=3):
    """A PDF of so many pages, the first with these annotations."""
    kids = " ".join(f"{3 + index} 0 R" for index in range(count))
    pages = "".join(f"{3 + index} 0 obj <</Type/Page/Parent 2 0 R"
                    f"{f'/Annots[{annotations}]' if index == 0 else ''}>> endobj\n"
                    for index in range(count))
    return ("%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
            f"2 0 obj <</Type/Pages/Count {count}/Kids[{kids}]/MediaBox[0 0 400 300]>> endobj\n"
            f"{pages}trailer <</Root 1 0 R>>\n%%EOF\n").encode()


def link(address, rect):
    return f"<</Subtype/Link/Rect[{rect}]/A<</S/URI/URI({address})>>>>"


class Markup(WindowCase):
    def note_opened_addresses(self):
        """Makes a program the default one for web addresses that only writes them down."""
        opened = self.desktop.folder / "opened"
        browser = self.desktop.folder / "browser"
        browser.write_text(f'#!/bin/sh\necho "$1" >> {opened}\n')
        browser.chmod(browser.stat().st_mode | stat.S_IXUSR)
        programs = self.desktop.folder / "data/applications"
        programs.mkdir(parents=True)
        scheme = "x-scheme-handler/https"
        (programs / "browser.desktop").write_text(
            f"[Desktop Entry]\nType=Application\nName=Browser\nExec={browser} %u\nMimeType={scheme};\n")
        (programs / "mimeapps.list").write_text(f"[Default Applications]\n{scheme}=browser.desktop\n")
        return lambda: opened.read_text().split() if opened.exists() else []

    def test_asks_before_a_link_is_opened(self):
        opened = self.note_opened_addresses()
        self.file.write_bytes(pages_with(link("https://example.org/terms", "40 200 200 240") +
                                         link("javascript:alert\\(1\\)", "40 100 200 140")))
        page = self.open(self.file)
        page.wait('.page-link[title="https://example.org/terms"]')
        self.assertEqual(page.count(".page-link"), 1)
        self.click_with_mouse(".page-link")
        page.wait(".link-address")
        self.assertEqual(page.text(".link-address"), "https://example.org/terms")
        page.click("dialog-cancel")
        page.wait_gone(".link-address")
        self.assertEqual(opened(), [])

        self.click_with_mouse(".page-link")
        self.click_with_mouse('[data-testid="dialog-confirm"]')
        wait_for("the browser", lambda: opened() == ["https://example.org/terms"])
