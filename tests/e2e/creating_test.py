"""New documents: where they come from, and that they aren't lost before they are saved."""

import http.server
import re
import struct
import subprocess
import tempfile
import threading
import zlib
from pathlib import Path

from webdriver import wait_for
from window_case import WindowCase, pdf_info

SCANNED = '[data-testid="scanned-page"]'


def grey_picture(width, height):
    """A PNG."""
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))
    rows = b"".join(b"\0" + bytes([row % 256]) * width for row in range(height))
    return (b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", struct.pack(">IIBBBBB", width, height, 8, 0, 0, 0, 0))
            + chunk(b"IDAT", zlib.compress(rows)) + chunk(b"IEND", b""))


# Two pictures far below come when somebody scrolls to them, each in one of the usual ways.
NOTES = """<title>Beleške</title><p>Mlečni put, Млечни пут</p><div style="height: 6000px"></div>
<img loading="lazy" src="/picture"><img data-source="/picture?2">
<script>new IntersectionObserver((found) => found.forEach(({ isIntersecting, target }) => {
    if (isIntersecting) target.src = target.dataset.source;
})).observe(document.images[1]);</script>"""


class WebServer(http.server.BaseHTTPRequestHandler):
    """Has one page with its pictures. Asked for another, it keeps people waiting."""

    let_go = threading.Event()

    def do_GET(self):
        is_picture = self.path.startswith("/picture")
        if self.path != "/notes" and not is_picture:
            self.let_go.wait(30)
        self.send_response(200)
        self.send_header("Content-Type", "image/png" if is_picture else "text/html; charset=utf-8")
        self.end_headers()
        self.wfile.write(grey_picture(40 + len(self.path), 20) if is_picture else NOTES.encode())

    def log_message(self, *_):
        pass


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
        return self.confirm_place(self.desktop.folder / f"{name}.pdf")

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
        wait_for("no temporary file", lambda: not self.temporary_files())

    def test_is_there_again_after_a_crash(self):
        page = self.open()
        page.click("start-create")
        page.click("dialog-confirm")
        self.wait_for_tab("Untitled")
        self.end_page_process()
        self.save_in_new_page()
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
        wait_for("no temporary file", lambda: not self.temporary_files())

    def test_pictures_that_are_dropped(self):
        pictures = [self.desktop.folder / f"{name}.png" for name in ("shore", "hills")]
        for picture in pictures:
            picture.write_bytes(grey_picture(400, 200))
        page = self.open()
        page.wait('[data-testid="start-page"]')
        self.desktop.drop(pictures[:1], 700, 400)
        self.wait_for_tab("shore")
        page.click("save")
        self.assertIn("300 x 150", pdf_info(self.save_as("beach"), "Page size"))
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page.text(".tab.active .tab-name"), "beach.pdf")
        wait_for("no temporary file", lambda: not self.temporary_files())
        broken = self.desktop.folder / "broken.png"
        broken.write_bytes(b"GIF89a")
        self.desktop.drop([broken], 700, 400)
        wait_for("the failure", lambda: "broken.png" in page.text("body"))
        self.desktop.drop(pictures, 700, 400)
        wait_for("both in the list", lambda: page.count(".combine-list li") == 2)
        page.click("dialog-confirm")
        self.wait_for_tab("shore")
        page.wait('[data-testid="tab-unsaved"]')

    def test_what_was_copied_appears_when_the_window_is_used_again(self):
        page = self.open()
        page.click("start-create")
        page.click("create-clipboard")
        page.wait(".create-empty")
        self.assertEqual(page.count('[data-testid="dialog-confirm"]:disabled'), 1)
        picture = self.desktop.folder / "copied.png"
        picture.write_bytes(grey_picture(400, 200))
        self.desktop.copy("image/png", picture)
        page.run("dispatchEvent(new Event('focus'))")  # this desktop has no window manager
        wait_for("the picture itself", lambda: page.run(
            "return document.querySelector('.create-preview')?.naturalWidth"))
        page.run("document.querySelector('[data-testid=create-clipboard]').focus()")
        self.desktop.press("Return")
        self.wait_for_tab("Copied picture")

    def test_a_web_page_and_one_that_does_not_come(self):
        server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), WebServer)
        threading.Thread(target=server.serve_forever).start()
        self.addCleanup(server.server_close)
        self.addCleanup(server.shutdown)
        self.addCleanup(WebServer.let_go.set)
        address = f"http://127.0.0.1:{server.server_port}"
        page = self.open()

        page.click("start-create")
        page.click("create-web")
        self.desktop.type("ftp://example.org")
        self.desktop.press("Return")
        page.wait('[data-testid="dialog-error"]')
        page.write("create-address", address.removeprefix("http://"))
        page.click("dialog-confirm")
        wait_for("the advice", lambda: "http://" in page.text('[data-testid="dialog-error"]'))
        page.write("create-address", address + "/never")
        page.click("dialog-confirm")
        page.wait('[data-testid="task-hide"]')
        page.click("dialog-cancel")
        page.wait_gone('[data-testid="dialog"]')

        page.click("start-create")
        page.click("create-web")
        page.write("create-address", address + "/notes")
        page.click("dialog-confirm")
        self.wait_for_tab("Beleške")
        page.click("save")
        notes = self.save_as("notes")
        words = subprocess.run(["pdftotext", notes, "-"], capture_output=True, text=True).stdout
        self.assertIn("Mlečni put, Млечни пут", words)
        pictures = subprocess.run(["pdfimages", "-list", notes], capture_output=True, text=True).stdout
        self.assertEqual(re.findall(r"image +(\d+)", pictures), ["48", "50"])
        wait_for("no temporary file", lambda: not self.temporary_files())

    def test_a_part_of_the_screen_or_a_window(self):
        page = self.open()
        page.click("start-create")
        page.click("create-screenshot")
        page.click("dialog-confirm")
        self.desktop.wait_for_window("screencapture")
        self.desktop.press("Escape")
        page.wait('[data-testid="dialog-confirm"]:not(:disabled)')
        wait_for("no temporary file", lambda: not self.temporary_files())

        page.wait('[data-testid="dialog-confirm"]:focus')
        self.desktop.press("Return")
        self.desktop.wait_for_window("screencapture")
        self.desktop.drag((100, 100), (300, 200))
        self.wait_for_tab("Screenshot")
        page.click("save")
        self.assertIn("150 x 75", pdf_info(self.save_as("area"), "Page size"))

        width, height = page.run("return [innerWidth, innerHeight]")
        page.click("menu")
        page.click("tool-create")
        page.click("create-screenshot")
        page.run("document.querySelectorAll('dialog input[type=radio]')[1].click()")
        page.click("dialog-confirm")
        self.desktop.wait_for_window("screencapture")
        self.desktop.click(200, 200)
        self.wait_for_tab("Screenshot")
        page.click("save")
        self.assertIn(f"{width * 0.75:g} x {height * 0.75:g}",
                      pdf_info(self.save_as("window"), "Page size"))
        wait_for("no temporary file", lambda: not self.temporary_files())

    def test_a_scanner(self):
        drivers = self.desktop.folder / "sane"
        drivers.mkdir()
        (drivers / "dll.conf").write_text("test\n")  # pretends to be a scanner
        (drivers / "test.conf").write_text("number_of_devices 1\n")
        self.desktop.environment["SANE_CONFIG_DIR"] = str(drivers)
        page = self.open()
        page.click("start-create")
        page.click("create-scanner")
        page.wait('[data-testid="scan-resolution"]')
        self.assertEqual(page.run(
            "return document.querySelector('[data-testid=\"scan-resolution\"]').value"), "300")
        self.choose("scan-paper", "A6")
        page.click("dialog-confirm")
        page.wait('[data-testid="scanned-page"]')

        self.choose("scan-unit", "feeder")
        page.wait('[data-testid="scan-more"]')
        self.choose("scan-paper", "whole")
        self.choose("scan-resolution", "75")
        page.click("scan-more")
        # Its feeder holds ten pages, and the one on the glass was among them.
        wait_for("all pages", lambda: page.count(SCANNED) == 10)
        page.click("scanned-page-later")
        page.run("document.querySelectorAll('[data-testid=\"scanned-page-drop\"]')[9].click()")

        self.desktop.press("Escape")  # by mistake
        page.wait_gone('[data-testid="dialog"]')
        page.click("start-create")
        page.click("create-scanner")
        wait_for("the same pages", lambda: page.count(SCANNED) == 9)
        page.wait('[data-testid="scan-more"]')  # with it, the button below moves
        page.click("dialog-confirm")
        self.wait_for_tab("Scan")
        page.click("save")
        sizes = subprocess.run(["pdfinfo", "-l", "99", self.save_as("pile")], capture_output=True,
                               text=True).stdout
        widths = [round(float(width) / 72 * 2.54, 1)
                  for width in re.findall(r"Page +\d+ size: +([\d.]+)", sizes)]
        self.assertEqual(widths, [20, 10.5] + [20] * 7)

    def choose(self, test_id, value):
        self.page.run(
            """const field = document.querySelector(`[data-testid="${arguments[0]}"]`);
               field.value = arguments[1];
               field.dispatchEvent(new Event('change', { bubbles: true }))""", test_id, value)

    def test_a_desktop_that_takes_screenshots_itself(self):
        self.desktop.environment["WAYLAND_DISPLAY"] = "wayland-0"
        theirs, ours = self.desktop.folder / "theirs.png", self.desktop.folder / "ours.png"
        theirs.write_bytes(grey_picture(4, 4))
        self.desktop.offer_screenshot(theirs)
        self.assertEqual(self.desktop.capture_screen(ours).returncode, 0)
        self.assertEqual(ours.read_bytes(), grey_picture(4, 4))
        self.assertEqual(ours.stat().st_mode & 0o777, 0o600)
        self.assertFalse(theirs.exists())
