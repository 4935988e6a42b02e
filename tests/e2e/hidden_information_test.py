import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text, pdf_info


def told(command, *arguments):
    return subprocess.run([command, *arguments], capture_output=True, text=True, errors="replace").stdout


def burdened_file():
    """A page that also has a comment, a link, an attachment, invisible text and an author."""
    note = "<</Subtype/Text/Rect[300 20 320 40]/T(Ana)/Contents(Too dear)>>"
    link = "<</Subtype/Link/Rect[40 240 90 270]/A<</S/URI/URI(https://example.org)>>>>"
    file = pages_of_text(["Offer", "3 Tr (secret) Tj 0 Tr"]).decode("latin-1")
    file = file.replace("(3 Tr (secret) Tj 0 Tr) Tj", "3 Tr (secret) Tj 0 Tr     ")  # as long
    file = file.replace("/Contents 5 0 R", f"/Contents 5 0 R/Annots[{note}{link}]")
    file = file.replace("/Type/Catalog", "/Type/Catalog/Names<</EmbeddedFiles<</Names[(a) 21 0 R]>>>>")
    added = """20 0 obj <</Length 5>>stream
price
endstream
endobj
21 0 obj <</Type/Filespec/F(prices.txt)/UF(prices.txt)/EF<</F 20 0 R>>>>
endobj
22 0 obj <</Author(Ana Kos)>>
endobj
"""
    return file.replace("trailer <<", added + "trailer <</Info 22 0 R").encode("latin-1")


class HiddenInformation(WindowCase):
    def open_dialog(self):
        self.use_tool("protect", "hidden-information")
        self.page.wait('[data-testid="hidden-findings"], [data-testid="hidden-nothing"]')

    def save(self):
        self.desktop.press("ctrl+s")
        self.page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(subprocess.run(["qpdf", "--check", self.file], capture_output=True).returncode, 0)

    def test_what_is_ticked_is_removed(self):
        self.file.write_bytes(burdened_file())
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.edit_title("Secret plan")
        self.save()

        self.open_dialog()
        self.assertIn("Secret plan", page.text('[data-testid="hidden-metadata"]'))
        self.assertIn("Too dear", page.text('[data-testid="hidden-comments"]'))
        self.click_with_mouse('[data-testid="hidden-linksActionsJavaScript"] input')
        page.click("dialog-confirm")
        page.wait('[data-testid="hidden-gone"]')
        wait_for("only the link", lambda: page.count('[data-testid="hidden-findings"] input') == 1)
        self.desktop.press("Escape")
        page.wait_gone("dialog")

        page.click("undo")
        page.wait_gone('[data-testid="undo"]:disabled')
        self.save()
        self.assertEqual(pdf_info(self.file, "Title"), "Secret plan")
        self.assertIn("prices.txt", told("pdfdetach", "-list", self.file))
        self.assertIn("secret", told("pdftotext", self.file, "-"))

        self.desktop.press("ctrl+y")
        page.wait('[data-testid="tab-unsaved"]')
        self.save()
        self.assertEqual(pdf_info(self.file, "Title") + pdf_info(self.file, "Author"), "")
        self.assertIn("0 embedded", told("pdfdetach", "-list", self.file))
        self.assertEqual(told("pdftotext", self.file, "-").split(), ["Offer"])
        self.assertIn("example.org", told("pdfinfo", "-url", self.file))
        plain = told("qpdf", "--qdf", "--object-streams=disable", self.file, "-")
        for word in ("Too dear", "Ana", "Secret plan", "prices"):
            self.assertNotIn(word, plain)

    def test_finds_drawings_and_properties_that_are_in_no_file_yet(self):
        self.file.write_bytes(pages_of_text(["Offer"]))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.open_dialog()
        page.wait('[data-testid="hidden-nothing"]')
        self.desktop.press("Escape")
        self.use_drawing_tool("rectangle")
        self.desktop.drag(self.place_on(1, 50, 95), self.place_on(1, 70, 110))
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("Escape", "Escape")
        self.edit_title("Secret plan")

        self.open_dialog()
        page.wait('[data-testid="hidden-metadata"]')
        page.wait('[data-testid="hidden-comments"]')
        page.click("dialog-confirm")
        page.wait('[data-testid="hidden-nothing"]')
        self.desktop.press("Escape")
        self.save()
        self.assertEqual(pdf_info(self.file, "Title"), "")
        self.assertNotIn(b"/Square", subprocess.run(
            ["qpdf", "--qdf", "--object-streams=disable", self.file, "-"], capture_output=True).stdout)
