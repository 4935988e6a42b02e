import re
import subprocess

from webdriver import wait_for
from window_case import WindowCase

PAGES = 3


def pages():
    """A PDF whose second page is turned and cropped."""
    kids = " ".join(f"{3 + index} 0 R" for index in range(PAGES))
    turned = "/Rotate 90/CropBox[50 100 450 500]"
    return ("%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
            f"2 0 obj <</Type/Pages/Count {PAGES}/Kids[{kids}]/MediaBox[0 0 500 600]>> endobj\n" +
            "".join(f"{3 + index} 0 obj <</Type/Page/Parent 2 0 R{turned if index == 1 else ''}>> "
                    "endobj\n" for index in range(PAGES)) +
            f"trailer <</Root 1 0 R/Size {3 + PAGES}>>\n%%EOF\n").encode()


def texts_of(path):
    shown = subprocess.run(["pdftotext", "-layout", path, "-"], capture_output=True, text=True)
    return [" ".join(page.split()) for page in shown.stdout.split("\f")[:PAGES]]


def middles_of(path, word):
    """Where the word stands on each page that has it, in fractions of the page."""
    shown = subprocess.run(["pdftotext", "-cropbox", "-bbox", path, "-"],
                           capture_output=True, text=True).stdout
    found = []
    for width, height, words in re.findall(
            r'<page width="(.*?)" height="(.*?)">(.*?)</page>', shown, re.DOTALL):
        places = re.findall(r'xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">' + word, words)
        for left, top, right, bottom in places:
            found.append(((float(left) + float(right)) / 2 / float(width),
                          (float(top) + float(bottom)) / 2 / float(height)))
    return found


class Stamps(WindowCase):
    def setUp(self):
        super().setUp()
        self.file.write_bytes(pages())
        # With the table that the text above lacks.
        subprocess.run(["qpdf", "--replace-input", self.file], capture_output=True)
        self.file.with_name(self.file.name + ".~qpdf-orig").unlink(missing_ok=True)

    def shown_middle(self, number):
        """Of the first text in the preview on this page, as `middles_of` tells it."""
        self.page.wait(f'.viewer [data-page="{number}"] .stamp-sheet text')
        return self.page.run(
            """const page = document.querySelector(`.viewer [data-page="${arguments[0]}"]`);
               const sheet = page.querySelector('.stamp-sheet');
               const [text, whole] = [sheet.querySelector('text'), sheet].map(
                   (element) => element.getBoundingClientRect());
               return [(text.left + text.width / 2 - whole.left) / whole.width,
                       (text.top + text.height / 2 - whole.top) / whole.height]""", number)

    def save(self, texts):
        self.desktop.press("ctrl+s")
        # The page may not have heard of the last letters yet, and count as saved.
        wait_for(f"a file with {texts}", lambda: texts_of(self.file) == texts)
        self.page.wait_gone('[data-testid="tab-unsaved"]')
        subprocess.run(["qpdf", "--check", self.file], check=True, capture_output=True)

    def test_a_footer_is_put_on_changed_and_removed(self):
        page = self.open(self.file)
        self.use_tool("edit", "header-footer")
        page.write("stamp-footerCenter", "Contract")
        page.write("stamp-footerRight", "Page ")
        page.click("insert-page")
        previews = [self.shown_middle(number) for number in (1, 2)]
        page.click("stamp-apply")
        page.wait('[data-testid="stamp-entry"]')
        self.save([f"Contract Page {number}" for number in (1, 2, 3)])
        for preview, place in zip(previews, middles_of(self.file, "Contract")):
            for seen, written in zip(preview, place):
                self.assertAlmostEqual(seen, written, delta=0.01)

        page.click("stamp-change")
        page.write("stamp-footerRight", "{pages}")
        page.write("stamp-pages", "2-3")
        page.click("stamp-apply")
        page.wait('[data-testid="stamp-entry"]')
        self.save(["", "Contract 3", "Contract 3"])

        page.click("stamp-remove")
        page.wait_gone('[data-testid="stamp-entry"]')
        # A preview of the next one would look as if this one had stayed.
        self.assertEqual(page.count(".stamp-sheet"), 0)
        self.save(["", "", ""])

    def test_numbers_stay_until_somebody_has_the_pages_counted_anew(self):
        page = self.open(self.file)
        self.use_tool("edit", "header-footer")
        page.write("stamp-footerRight", "{page} of {pages}")
        page.click("stamp-apply")
        page.wait('[data-testid="stamp-entry"]')
        self.assertEqual(page.count('[data-testid="count-anew"]'), 0)
        page.click("side-pages")
        page.click("delete-pages")
        page.wait('[data-testid="old-numbers"]')
        self.use_tool("edit", "header-footer")
        page.wait('[data-testid="stamp-entry"]')
        self.assertIn("2 of 3", page.text('[data-testid="stamp-entry"]'))
        page.click("count-anew")
        page.wait_gone('[data-testid="count-anew"]')
        self.assertIn("1 of 2", page.text('[data-testid="stamp-entry"]'))
        self.save(["1 of 2", "2 of 2", ""])

    def test_what_is_seen_on_the_pages_is_saved_with_all_its_letters(self):
        page = self.open(self.file)
        self.use_tool("edit", "watermark")
        page.wait('[data-testid="watermark-text"]')
        self.assertEqual(page.count('[data-testid="tab-unsaved"]'), 0)
        page.write("watermark-angle", "0")
        page.write("watermark-text", "SECRET")
        page.wait('[data-testid="tab-unsaved"]')
        self.save(["SECRET"] * PAGES)

        self.use_tool("edit", "header-footer")
        self.click_with_mouse('[data-testid="stamp-headerLeft"]')
        # A busy page gets the keys one after the other, and a click at once.
        page.run("""addEventListener('keydown', () => {
                        const end = performance.now() + 50;
                        while (performance.now() < end);
                    }, true)""")
        apply = self.middle_of('[data-testid="stamp-apply"]')
        self.desktop.type("And to the very end")
        self.desktop.click(*apply)
        page.wait('[data-testid="stamp-entry"]')
        self.save(["And to the very end SECRET"] * PAGES)

    def test_whoever_goes_on_after_saving_changes_what_is_on_the_pages(self):
        page = self.open(self.file)
        self.use_tool("edit", "watermark")
        page.write("watermark-angle", "0")
        self.click_with_mouse('[data-testid="watermark-text"]')
        for typed, whole in (("OLD", "OLD"), ("ER", "OLDER")):
            self.desktop.type(typed)
            self.save([whole] * PAGES)
        self.desktop.type("S")
        page.wait('[data-testid="tab-unsaved"]')
        self.click_with_mouse('[data-testid="undo"]')
        self.save([""] * PAGES)

        self.use_tool("edit", "header-footer")
        self.click_with_mouse('[data-testid="stamp-headerLeft"]')
        for typed, whole in (("Old", "Old"), ("er", "Older")):
            self.desktop.type(typed)
            self.save([whole] * PAGES)

    def test_the_tab_key_leads_into_colours_and_out_again(self):
        page = self.open(self.file)
        self.use_tool("edit", "watermark")
        page.click("watermark-angle")
        focus = "return document.activeElement.type"
        for keys, kind in (("Tab", "color"), ("Tab", "checkbox"),
                           ("shift+Tab", "color"), ("shift+Tab", "text")):
            self.press_in_page(keys)
            wait_for(f"the focus on the {kind}", lambda: page.run(focus) == kind)

    def test_a_watermark_is_undone(self):
        page = self.open(self.file)
        self.use_tool("edit", "watermark")
        page.write("watermark-text", "SECRET")
        page.write("watermark-angle", "0")
        page.write("watermark-pages", "1-2")
        previews = [self.shown_middle(number) for number in (1, 2)]
        page.click("watermark-apply")
        # What is on the page itself is not shown a second time.
        page.wait_gone(".stamp-sheet")
        self.save(["SECRET", "SECRET", ""])
        for preview, place in zip(previews, middles_of(self.file, "SECRET")):
            for seen, written in zip(preview, place):
                self.assertAlmostEqual(seen, written, delta=0.01)

        self.click_with_mouse('[data-testid="undo"]')
        page.wait('[data-testid="watermark-apply"]:not(:disabled)')
        # A preview would look as if nothing had been undone.
        self.assertEqual(page.count(".stamp-sheet"), 0)
        self.save(["", "", ""])
