import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text


def scan_of(lines, folder, more=b""):
    """A PDF of one page that is a picture of these lines, and nothing else unless that is given."""
    typed = folder / "typed.pdf"
    typed.write_bytes(pages_of_text(lines))
    picture = folder / "scan"
    subprocess.run(["pdftoppm", "-r", "200", "-jpeg", "-singlefile", typed, picture], check=True)
    data = picture.with_suffix(".jpg").read_bytes()
    width, height = 1112, 834  # 400 by 300 points at 200 dpi, rounded up
    shown = b"q 400 0 0 300 0 0 cm /I Do Q" + more
    return b"".join([
        b"%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n",
        b"2 0 obj <</Type/Pages/Count 1/Kids[3 0 R]>> endobj\n",
        b"3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 400 300]/Contents 4 0 R",
        b"/Resources<</XObject<</I 5 0 R>>/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica",
        b"/Encoding/WinAnsiEncoding>>>>>>>> endobj\n",
        b"4 0 obj <</Length %d>>stream\n%s\nendstream endobj\n" % (len(shown), shown),
        b"5 0 obj <</Type/XObject/Subtype/Image/Width %d/Height %d" % (width, height),
        b"/ColorSpace/DeviceRGB/BitsPerComponent 8/Filter/DCTDecode/Length %d>>stream\n" % len(data),
        data, b"\nendstream endobj\ntrailer <</Root 1 0 R>>\n%%EOF\n"])


class Recognition(WindowCase):
    def text_in_file(self):
        return subprocess.run(["pdftotext", self.file, "-"], capture_output=True, text=True).stdout

    def search(self, words, expected):
        self.desktop.press("ctrl+f")
        self.page.wait('[data-testid="search-words"]:focus')
        self.page.write("search-words", words)
        wait_for(f"“{expected}”", lambda: self.page.text('[data-testid="search-status"]') == expected)

    def save(self):
        self.desktop.press("ctrl+s")
        self.page.wait_gone('[data-testid="tab-unsaved"]')

    def test_a_scan_is_offered_recognised_searched_and_corrected(self):
        self.file.write_bytes(scan_of(["The quick brown fox signs", "Zxqv lI1l"], self.desktop.folder))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "edit-text")  # which has nothing to edit yet
        page.click("recognize-first")
        page.wait_gone('[data-testid="scan-offer"]')
        page.click("recognize")
        page.wait('[data-testid="recognized"]')

        self.search("brown", "1 of 1")
        # Whoever has put the news away finds the words in the tool.
        self.click_with_mouse('[data-testid="recognized"] > button')
        page.wait_gone('[data-testid="recognized"]')
        self.use_tool("convert", "recognize-text")
        page.click("check-words")
        page.wait('[data-testid="word-1"]:focus')
        self.desktop.type("Lisbon")
        # Which words are doubtful depends on the recogniser's version.
        words = page.count(".doubtful-word")
        self.desktop.press(*["Return"] * words)
        page.wait_gone('[data-testid="words-done"]')
        self.search("Lisbon", "1 of 1")
        self.save()
        self.assertIn("quick brown fox", self.text_in_file())
        self.assertIn("Lisbon", self.text_in_file())

        page.click("undo")
        self.search("Lisbon", "Not found")
        self.search("brown", "1 of 1")
        page.click("undo")
        self.search("brown", "Not found")
        self.save()
        self.assertEqual(self.text_in_file().strip(), "")
        self.assertEqual(page.count('[data-testid="scan-offer"]'), 0)

    def test_a_misread_word_that_nobody_doubted_is_corrected(self):
        self.file.write_bytes(scan_of(["The quick brown fox signs"], self.desktop.folder))
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("recognize-offered")
        page.click("recognize")
        page.wait('[data-testid="recognized"]')
        page.wait(".text-ground p")
        self.desktop.click(*self.place_on(1, 88, 45), times=2)
        page.wait(".selected-text > path:not([d=''])")
        self.desktop.press("F2")
        page.wait('[data-testid="recognized-word"]:focus')
        self.desktop.type("Lisbon")
        # Saving takes over what is still being typed, and typing goes on.
        self.save()
        self.assertIn("The Lisbon brown fox", self.text_in_file())
        self.desktop.type("es")
        page.wait('[data-testid="tab-unsaved"]')
        self.save()
        self.assertIn("The Lisbones brown fox", self.text_in_file())
        self.desktop.press("Return")
        page.wait_gone('[data-testid="recognized-word"]')

        # As anywhere, a double click only chooses a word.
        self.desktop.click(*self.place_on(1, 200, 45), times=2)
        page.wait(".selected-text > path:not([d=''])")
        self.desktop.press("h")
        page.wait('.drawing[data-kind="highlight"]')

    def test_a_click_leads_to_a_word_that_nobody_has_checked(self):
        self.file.write_bytes(scan_of(["1,142.76"], self.desktop.folder, b"""
            BT /F 14 Tf 3 Tr /Span <</OrvanScan[39 246 60 16 1 1 1 0 0 0 14/sans]>> BDC
            40 250 Td (4,142.76 ) Tj EMC 0 Tr 62 0 Td (is due) Tj
            3 Tr /Span <</OrvanScan[]>> BDC 900 Tz -62 -100 Td ( ) Tj EMC ET"""))
        page = self.open(self.file)
        self.wait_for_picture(1)
        # Whoever has recognised it, and when: the file tells.
        wait_for("the doubtful words", lambda: "2" in page.text('[data-testid="check-words"]'))
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        self.desktop.click(*self.place_on(1, 50, 45))
        page.wait('[data-testid="recognized-word"]:focus')
        self.desktop.press("Return")
        page.wait('[data-testid="tab-unsaved"]')
        page.wait_gone('[data-testid="recognized-word"]')
        # What nobody could read is marked as well.
        self.desktop.click(*self.place_on(1, 50, 145))
        page.wait('[data-testid="recognized-word"]:focus')
        self.desktop.type("7.17")
        self.desktop.press("Return")
        page.wait_gone('[data-testid="recognized-word"]')
        self.assertEqual(page.count('[data-testid="check-words"]'), 0)
        # From now on it is typed as the words beside it.
        self.desktop.click(*self.place_on(1, 85, 45), times=2)
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.type("1,142.76")
        self.save()
        self.assertEqual(self.text_in_file().split(), ["1,142.76", "is", "due", "7.17"])

    def test_several_files_each_get_their_verdict(self):
        folder = self.desktop.folder / "scans"
        folder.mkdir()
        scan, broken = folder / "scan.pdf", folder / "broken.pdf"
        scan.write_bytes(scan_of(["The quick brown fox signs"], self.desktop.folder))
        broken.write_text("no PDF")
        original = scan.read_bytes()
        page = self.open()
        page.click("start-recognize-files")
        page.wait('[data-testid="recognize-language-1"]')
        self.desktop.drop([folder], *self.middle_of(".recognize-files"))
        page.click("dialog-confirm")
        page.wait(".recognize-files .failure")
        page.wait_gone("dialog progress")
        self.assertEqual(scan.read_bytes(), original)
        self.file = folder / "scan (with text).pdf"
        self.assertIn("quick brown fox", self.text_in_file())
        self.assertFalse((folder / "broken (with text).pdf").exists())
