import shutil
import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text, pdf_info, with_table

NOTICE = '[data-testid="notice"]'
SIGNED = b"""%PDF-1.4
1 0 obj <</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 300 400]>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/Annots[4 0 R]>> endobj
4 0 obj <</Subtype/Widget/FT/Sig/T(s)/Rect[0 0 9 9]/V 5 0 R>> endobj
5 0 obj <</Type/Sig/ByteRange[0 1 2 3]/Contents<00>>> endobj
trailer <</Root 1 0 R>>
%%EOF
"""


class Failures(WindowCase):
    """Each says what it is about, belongs to its tab and offers the next step."""

    def test_a_file_that_cannot_be_saved(self):
        folder = self.desktop.folder / "stick"
        folder.mkdir()
        other = shutil.copy(self.file, folder / "report.pdf")
        page = self.open(self.file, other)
        page.wait('[data-testid="tab"]')
        wait_for("both files", lambda: page.count('[data-testid="tab"]') == 2)
        page.click("rotate-right")
        page.wait('[data-testid="tab-unsaved"]')
        shutil.rmtree(folder)
        page.click("save")
        page.wait(NOTICE)
        self.assertIn("“report.pdf” could not be saved.", page.text(NOTICE))
        self.assertIn("Save as…", page.text(NOTICE))
        self.desktop.press("ctrl+Tab")
        page.wait_gone(NOTICE)
        self.desktop.press("ctrl+Tab")
        page.wait(f"{NOTICE}[role=alert]")
        folder.mkdir()
        page.click("save")
        page.wait_gone(f"{NOTICE}[role=alert]")
        self.assertEqual(pdf_info(other, "Page rot"), "90")

    def test_a_file_that_was_cut_off_is_not_written_over(self):
        self.check_that_it_is_spared(pages_of_text(["one"], ["two"]).split(b"7 0 obj")[0])

    def test_nor_is_one_with_overwritten_data(self):
        self.file.write_bytes(with_table(pages_of_text(["one"], ["two"])))
        subprocess.run(["qpdf", "--compress-streams=y", "--replace-input", self.file], check=True)
        start, data, end = self.file.read_bytes().partition(b"stream\nx")
        self.check_that_it_is_spared(start + data + bytes(4) + end[4:])

    def check_that_it_is_spared(self, remnant):
        self.file.write_bytes(remnant)
        page = self.open(self.file)
        page.wait('[data-testid="missing-part"]')
        page.click("rotate-right")
        page.wait('[data-testid="tab-unsaved"]')
        page.click("save")
        self.desktop.wait_for_window("Save")
        copy = self.confirm_place(self.desktop.folder / "contract (copy).pdf")
        page.wait_gone('[data-testid="missing-part"]')
        self.assertEqual(pdf_info(copy, "Page rot"), "90")
        self.assertEqual(self.file.read_bytes(), remnant)

    def test_a_file_without_pages(self):
        subprocess.run(["qpdf", "--empty", self.file], check=True)
        page = self.open(self.file)
        page.wait(NOTICE)
        self.assertIn("“contract.pdf” could not be opened. It has no pages.", page.text(NOTICE))
        page.wait('[data-testid="start-page"]')

    def test_a_signed_file(self):
        self.file.write_bytes(SIGNED)
        page = self.open(self.file)
        page.wait('[data-testid="rotate-right"]:disabled')
        page.wait('[data-testid="signed"]')

        def refuse():  # the bar above pushes the pages down as it comes, away from the mouse
            self.click_with_mouse('[data-testid="thumbnails"] [data-page="1"]')
            self.desktop.press("Delete")
            return page.count(f"{NOTICE}[role=status]") > 0
        wait_for("the refusal", refuse)
        self.assertEqual(page.count(".strip-line"), 1)
        self.click_with_mouse('[data-testid="signed"] [data-testid="unsigned-copy"]')
        self.desktop.wait_for_window("Save")
        copy = self.desktop.folder / "contract (unsigned).pdf"

        def confirm():  # the dialog takes no answer while it looks for completions
            self.desktop.press("Return")
            return copy.exists()
        wait_for("the copy", confirm)
        wait_for("its tab", lambda: page.count('[data-testid="tab"]') == 2)
        page.wait_gone('[data-testid="signed"]')
        page.click("rotate-right")
        page.wait('[data-testid="tab-unsaved"]')
