import subprocess

from webdriver import wait_for
from window_case import WindowCase, page_numbers

PLACE = """const { scrollLeft, scrollTop } = document.querySelector('[data-testid="viewer"]');
           return [scrollLeft, scrollTop]"""


def one_page(width, height):
    """A frame at the edge of the page, and a line from corner to corner."""
    content = f"5 w 0 0 {width} {height} re S 0 0 m {width} {height} l S"
    return (f"%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
            f"2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n"
            f"3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 {width} {height}]/Contents 4 0 R>> "
            f"endobj\n4 0 obj <</Length {len(content)}>> stream\n{content}\nendstream endobj\n"
            "trailer <</Root 1 0 R>>\n%%EOF\n").encode()


class Pages(WindowCase):
    def zoom_in(self, steps):
        for _ in range(steps):
            self.page.click("zoom-in")

    def test_large_sheets_are_sharp_where_they_are_seen(self):
        self.file.write_bytes(one_page(2384, 3370))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.zoom_in(20)

        def is_sharp():
            return page.run(
                """const part = document.querySelector('.page-part');
                   const viewer = document.querySelector('[data-testid="viewer"]');
                   if (!part) return false;
                   const seen = part.getBoundingClientRect();
                   const view = viewer.getBoundingClientRect();
                   return Math.abs(part.naturalWidth - seen.width * devicePixelRatio) < 0.01 &&
                       seen.left <= view.left && seen.top <= view.top &&
                       seen.right >= view.left + viewer.clientWidth &&
                       seen.bottom >= view.top + viewer.clientHeight""")
        wait_for("a sharp picture of what is seen", is_sharp)
        page.run("document.querySelector('[data-testid=\"viewer\"]').scrollTop += 3000")
        wait_for("the same farther down", is_sharp)

    def test_the_middle_button_takes_hold_of_the_page(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.zoom_in(6)
        left, top = page.run(PLACE)
        self.desktop.drag((700, 500), (600, 380), button=2)
        wait_for("the page under the pointer", lambda: page.run(PLACE) == [left + 100, top + 120])

    def test_a_file_opens_where_it_was_left(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.zoom_in(3)
        page.run("document.querySelector('[data-testid=\"viewer\"]').scrollTop = 99999")
        place = page.run(PLACE)
        zoom = page.text('[data-testid="zoom"]')
        wait_for("the note of the place", lambda: page.run(
            "return localStorage.getItem('reading-places')?.includes('\"page\":1')"))
        self.desktop.request_close()
        self.wait_for_end()
        page = self.open(self.file)
        self.wait_for_picture(2)
        wait_for("the same place", lambda: page.run(PLACE) == place)
        self.assertEqual(page.text('[data-testid="zoom"]'), zoom)

    def test_a_new_page_comes_after_the_one_being_read(self):
        self.fill_with_pages(4)
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.write("page-number", "2")
        self.desktop.press("Return")
        self.wait_for_page_number("2")
        page.click("pages-menu")
        page.click("insert-blank")
        page.wait('[data-testid="tab-unsaved"]')
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(page_numbers(self.file), [1, 2, 2, 3, 4])

    def test_crops_with_frame_and_keys(self):
        self.file.write_bytes(one_page(400, 400))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "crop")
        page.wait(".area-frame")
        page.run("document.querySelector('.area-frame').focus({ preventScroll: true })")
        # The frame begins 32 points from each edge.
        self.desktop.press("shift+Right", "Down", "ctrl+shift+Left", "ctrl+Up", "Tab")
        page.wait_gone(".area-frame:focus")  # all keys have arrived
        page.click("crop-apply")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("Escape")
        page.wait_gone(".tool-panel")
        self.assertEqual(page.count(".area-frame"), 0)
        page.click("save")
        page.wait_gone('[data-testid="tab-unsaved"]')
        boxes = subprocess.run(["pdfinfo", "-box", self.file], capture_output=True, text=True).stdout
        [crop] = [line.split()[1:] for line in boxes.splitlines() if line.startswith("CropBox")]
        self.assertEqual([round(float(side)) for side in crop], [42, 32, 368, 367])
