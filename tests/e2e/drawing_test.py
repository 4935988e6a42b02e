import json
import re
import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text


def annotations_of(path):
    """Those of the first page, with the lines that each highlights."""
    objects = json.loads(subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", path],
                                        capture_output=True, text=True).stdout)["qpdf"][1]
    page = next(one["value"] for one in objects.values()
                if isinstance(one.get("value"), dict) and one["value"].get("/Type") == "/Page")
    values = [objects[f"obj:{reference}"]["value"] for reference in page.get("/Annots", [])]
    return [(value["/Subtype"], len(value.get("/QuadPoints", [])) // 8) for value in values]


def red_box(path):
    """Left, top, right and bottom of what is red on the first page, in points."""
    picture = subprocess.run(["pdftoppm", "-r", "72", "-singlefile", path],
                             capture_output=True).stdout
    _, size, _, pixels = picture.split(b"\n", 3)
    width = int(size.split()[0])
    red = [index // 3 for index in range(0, len(pixels) - 2, 3)
           if pixels[index] > 180 and pixels[index + 1] < 80]
    columns, rows = [place % width for place in red], [place // width for place in red]
    return [min(columns), min(rows), max(columns) + 1, max(rows) + 1]


class Drawing(WindowCase):
    def open_page(self, *lines):
        self.file.write_bytes(pages_of_text(list(lines)))
        page = self.open(self.file)
        page.wait('.viewer [data-page="1"] .text-ground p')
        return page

    def drag_on_page(self, start, end):
        self.desktop.drag(self.place_on(1, *start), self.place_on(1, *end))

    def left_edge(self):
        """Of the only drawing, in points."""
        return self.page.run(
            """const [all, one] = ['.viewer [data-page="1"]', '.viewer .drawing'].map(
                   (selector) => document.querySelector(selector).getBoundingClientRect());
               return Math.round(((one.left - all.left) / all.width) * 400)""")

    def wait_for_left_edge(self, points):
        wait_for(f"a drawing at {points}", lambda: self.page.count(".viewer .drawing") == 1
                 and abs(self.left_edge() - points) <= 2)

    def test_what_is_typed_at_the_foot_of_a_page_is_seen_whole(self):
        page = self.open_page("Contract")
        self.use_drawing_tool("text")
        self.desktop.click(*self.place_on(1, 100, 296))
        page.wait('[data-testid="drawn-text"]:focus')
        self.desktop.type("Ana")
        wait_for("the letters", lambda: page.text('[data-testid="drawn-text"]') == "Ana")
        below = page.run(
            """const [text, all] = ['[data-testid="drawn-text"]', '.viewer [data-page="1"]'].map(
                   (selector) => document.querySelector(selector).getBoundingClientRect());
               return text.bottom - all.bottom""")
        self.assertLess(below, 1)

    def test_a_rectangle_is_moved_undone_and_saved(self):
        page = self.open_page("Contract")
        self.use_drawing_tool("rectangle")
        self.drag_on_page((100, 100), (200, 150))
        self.wait_for_left_edge(100)
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="draw-rectangle"][aria-pressed="true"]')
        self.drag_on_page((150, 150), (200, 170))
        self.wait_for_left_edge(150)
        self.desktop.press("ctrl+z")
        self.wait_for_left_edge(100)
        self.desktop.press("ctrl+z")
        page.wait_gone(".viewer .drawing")
        self.desktop.press("ctrl+y", "ctrl+y")
        self.wait_for_left_edge(150)
        page.click("side-pages")
        page.wait('[data-testid="thumbnail"] .drawing')
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        for found, drawn in zip(red_box(self.file), (150, 120, 250, 170)):
            self.assertAlmostEqual(found, drawn, delta=2)

    def test_a_drawing_of_an_earlier_day_is_deleted(self):
        page = self.open_page("Contract")
        self.use_drawing_tool("rectangle")
        self.drag_on_page((100, 100), (200, 150))
        self.wait_for_left_edge(100)
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(annotations_of(self.file), [("/Square", 0)])
        self.desktop.press("ctrl+w")
        page.wait_gone(".viewer")
        self.desktop.run(str(self.file))
        page.wait(".comment-mark")
        self.desktop.click(*self.place_on(1, 101, 125))
        page.wait(".comment-mark.selected")
        self.desktop.press("Delete")
        page.wait_gone(".comment-mark")
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(annotations_of(self.file), [])

    def test_a_slanted_line_is_taken_hold_of_where_it_is_seen(self):
        page = self.open_page("Contract")
        self.use_drawing_tool("line")
        self.drag_on_page((100, 100), (300, 200))
        page.wait(".viewer .drawing")
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+w")
        page.wait_gone(".viewer")
        self.desktop.run(str(self.file))
        page.wait(".comment-mark")
        self.desktop.click(*self.place_on(1, 100, 150))
        self.desktop.click(*self.place_on(1, 200, 150))
        page.wait(".comment-mark.selected")
        self.desktop.click(*self.place_on(1, 250, 120))  # within its box, but beside the line
        page.wait_gone(".comment-mark.selected")

    def test_text_is_typed_where_it_is_saved(self):
        page = self.open_page("Contract")
        self.use_drawing_tool("text")
        self.desktop.click(*self.place_on(1, 100, 150))
        page.wait('[data-testid="drawn-text"]:focus')
        self.desktop.type("Agreed")
        self.desktop.press("Return")
        self.desktop.type("in full")
        # Saving takes over what is being typed, and that goes on.
        for words in ("Agreed\nin full", "Agreed\nin full again"):
            page.wait('[data-testid="tab-unsaved"]')
            self.desktop.press("ctrl+s")
            page.wait_gone('[data-testid="tab-unsaved"]')
            text = subprocess.run(["pdftotext", self.file, "-"], capture_output=True, text=True).stdout
            self.assertEqual(text.count("Agreed"), 1)
            self.assertIn(f"{words}\n", text)
            self.desktop.type(" again")

    def test_one_text_is_typed_after_the_other(self):
        page = self.open_page("Contract")
        self.use_drawing_tool("text")
        for words, y in (("Ana Kos", 100), ("Ruma", 150)):
            self.desktop.click(*self.place_on(1, 100, y))
            page.wait('[data-testid="drawn-text"]:focus')
            self.desktop.type(words)
            wait_for(words, lambda: page.text('[data-testid="drawn-text"]') == words)
            # As in any field, keys take back what is being typed.
            self.press_in_page("ctrl+z", "ctrl+z")
            wait_for("no words", lambda: page.text('[data-testid="drawn-text"]') == "")
            self.press_in_page("ctrl+y")
            wait_for(words, lambda: page.text('[data-testid="drawn-text"]') == words)
        self.save_with_keys()
        words = subprocess.run(["pdftotext", "-bbox", self.file, "-"], capture_output=True, text=True).stdout
        # They stand on the lines that were clicked.
        [bottom] = re.findall(r'yMax="(.*?)">Ruma<', words)
        self.assertAlmostEqual(float(bottom), 150, delta=5)
        self.assertIn("Kos", words)
        self.desktop.press("Escape", "Escape")
        page.wait_gone('[data-testid="draw-text"][aria-pressed="true"]')

    def test_the_picture_of_a_signature_stands_where_it_was_clicked(self):
        page = self.open_page("Contract")
        page.click("tool-sign")
        page.click("signature-picture")
        x, y = self.middle_of('[data-testid="signature-pad"]')
        self.desktop.drag((round(x) - 80, round(y) - 20), (round(x) + 80, round(y) + 20))
        page.click("dialog-confirm")
        page.wait('[data-testid="draw-signature"][aria-pressed="true"]')
        self.desktop.click(*self.place_on(1, 200, 200))
        self.wait_for_left_edge(200 - 140 / 2)

    def test_selected_lines_are_one_highlight(self):
        page = self.open_page("First of all", "Second line")
        self.drag_on_page((10, 45), (390, 105))
        page.wait('.selected-text path[d^="M"]')
        self.desktop.press("h")
        page.wait(".viewer .drawing")
        self.assertEqual(page.count(".viewer .drawing"), 1)
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(annotations_of(self.file), [("/Highlight", 2)])
