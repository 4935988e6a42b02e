"""What becomes of drawings beyond their page: they are in every file made from the document."""

import shutil
import subprocess

from drawing_test import red_box
from signing_test import make_certificate
from webdriver import wait_for
from window_case import WindowCase, pages_of_text


class DrawnDocument(WindowCase):
    def open_with_rectangle(self):
        """Around the middle at 150, 125."""
        self.file.write_bytes(pages_of_text(["Contract"]))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.draw_rectangle((100, 100), (200, 150))
        return page

    def draw_rectangle(self, start, end):
        count = self.page.count(".viewer .drawing")
        self.use_drawing_tool("rectangle")
        self.desktop.drag(self.place_on(1, *start), self.place_on(1, *end))
        wait_for("the rectangle", lambda: self.page.count(".viewer .drawing") == count + 1)
        # The Enter key would draw another one.
        self.desktop.press("Escape")
        self.page.wait_gone('[data-testid="draw-rectangle"][aria-pressed="true"]')

    def write_into(self, path):
        """Takes the name that the window proposes."""
        self.desktop.confirm("Save")
        wait_for(path.name, path.exists)

    def assert_red(self, path, expected):
        for found, drawn in zip(red_box(path), expected, strict=True):
            self.assertAlmostEqual(found, drawn, delta=2)

    def wait_for_saved(self, expected):
        """Saves until the file has it: the driver does not know a page that follows a crash."""
        seen = self.desktop.folder / "seen.pdf"

        def is_saved():
            self.desktop.press("ctrl+s")
            # The drawings follow the document: a file without them may stand there for a moment.
            shutil.copy(self.file, seen)
            unpacked = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", seen, "-"],
                                      capture_output=True).stdout
            return (b"/Square" in unpacked
                    and all(abs(found - drawn) <= 2
                            for found, drawn in zip(red_box(seen), expected, strict=True)))
        wait_for(f"a rectangle at {expected}", is_saved)

    def assert_signature_is_good(self, path):
        verdict = subprocess.run(["pdfsig", "-nocert", path], capture_output=True, text=True).stdout
        self.assertIn("Signature is Valid.", verdict)

    def test_they_turn_with_the_paper_and_survive_a_crash(self):
        page = self.open_with_rectangle()
        page.click("close-tool")
        page.click("thumbnail")
        page.click("rotate-right")
        wait_for("the turned drawing", lambda: page.run(
            """const box = document.querySelector('.viewer .drawing').getBoundingClientRect();
               return box.height > box.width"""))
        self.end_page_process()
        height = 300
        self.wait_for_saved((height - 150, 100, height - 100, 200))
        self.desktop.press("ctrl+z")
        self.wait_for_saved((100, 100, 200, 150))

    def test_extracted_pages_have_them_once(self):
        page = self.open_with_rectangle()
        page.click("close-tool")
        self.click_with_mouse('[data-testid="thumbnail"]', button=3)
        self.click_with_mouse('.menu [data-testid="extract-pages"]')
        extracted = self.desktop.folder / "contract (1).pdf"
        self.write_into(extracted)
        self.assert_red(extracted, (100, 100, 200, 150))
        self.assertEqual(page.count(".viewer .drawing"), 1)
        self.assertTrue(page.count('[data-testid="tab-unsaved"]'))

    def test_signed_documents_get_them_in_a_copy(self):
        certificate = make_certificate(self.desktop.folder / "keys")
        page = self.open_with_rectangle()
        page.click("tool-sign")
        self.choose_certificate(certificate)
        self.desktop.drag(self.place_on(1, 250, 200), self.place_on(1, 380, 280))
        page.wait(".box-preview")
        page.click("sign")
        signed = self.desktop.folder / "contract (signed).pdf"
        self.desktop.confirm("Save")
        page.click("dialog-confirm")
        page.wait('[data-testid="sign-result"]')
        self.assert_signature_is_good(signed)
        content = signed.read_bytes()

        self.draw_rectangle((100, 200), (200, 250))
        self.desktop.press("ctrl+s")
        copy = self.desktop.folder / "contract (signed) (with drawings).pdf"
        self.write_into(copy)
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(signed.read_bytes(), content)
        self.assertTrue(copy.read_bytes().startswith(content))
        self.assert_signature_is_good(copy)
