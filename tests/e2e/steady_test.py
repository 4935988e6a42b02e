"""Nothing jumps, nothing starts by itself, and nothing typed is lost."""

import subprocess

from webdriver import wait_for
from window_case import WindowCase, numbered_pages, pages_of_text


class Steady(WindowCase):
    def test_letters_typed_beside_a_field_begin_nothing(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.run("document.querySelector('.viewer').focus()")
        self.press_in_page(*"helpmrints", "Return")
        self.assertEqual(page.count(".viewer .drawing, .comment-draft, .tool-panel, dialog"), 0)
        # Also beside the tools, Enter places only what somebody has chosen there.
        page.click("tool-comments")
        page.wait('[data-testid="draw-ellipse"]')
        page.run("document.querySelector('.viewer').focus()")
        self.press_in_page("e", "Return")
        page.wait('[data-testid="draw-ellipse"][aria-pressed="true"]')
        self.assertEqual(page.count(".viewer .drawing"), 0)
        page.click("draw-rectangle")
        self.press_in_page("Return")
        page.wait(".viewer .drawing")

    def place_of_page(self, number):
        """Where its top edge is on the screen, and how wide it is."""
        return self.page.run(
            """const { top, width } = document.querySelector(
                   `.viewer [data-page="${arguments[0]}"]`).getBoundingClientRect();
               return [Math.round(top), Math.round(width)]""", number)

    def test_the_line_being_read_stays_when_something_opens(self):
        self.file.write_bytes(numbered_pages(9))
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.run("document.querySelector('.viewer').focus()")
        self.press_in_page("Next", "Next")
        wait_for("the second page", lambda: page.count('.viewer [data-page="3"]'))
        before = self.place_of_page(3)
        openings = [lambda: page.click("tool-comments"), lambda: page.click("close-tool"),
                    lambda: page.click("side-bookmarks"), lambda: page.click("side-bookmarks"),
                    lambda: self.press_in_page("ctrl+f"), lambda: self.press_in_page("Escape")]
        for number, opening in enumerate(openings):
            opening()
            wait_for(f"the page in its place after step {number}",
                     lambda: abs(self.place_of_page(3)[0] - before[0]) <= 1)
            self.assertEqual(self.place_of_page(3)[1], before[1])

    def test_a_highlight_takes_words_and_can_be_changed_again(self):
        self.file.write_bytes(pages_of_text(["First of all", "Second line"]))
        page = self.open(self.file)
        page.wait(".text-ground p")
        self.desktop.drag(self.place_on(1, 10, 45), self.place_on(1, 390, 50))
        page.wait('.selected-text path[d^="M"]')
        self.desktop.press("h")
        page.wait(".viewer .drawing")
        page.click("tool-comments")
        page.wait('[data-testid="comment"]')
        page.click("comment-menu")
        page.click("comment-edit")
        page.write("comment-author", "Ana")
        page.click("comment-text")
        self.desktop.type("Too dear")
        # As a form field does, it keeps what was written.
        self.desktop.press("Escape")
        page.wait_gone(".viewer .drawing")
        wait_for("the words", lambda: "Too dear" in page.text('[data-testid="comment"]'))
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        content = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", self.file, "-"],
                                 capture_output=True).stdout
        self.assertEqual(content.count(b"/Highlight"), 1)
        self.assertIn(b"/T (Ana)", content)
        self.assertIn(b"(Too dear)", content)
        self.desktop.press("ctrl+z")
        page.wait(".viewer .drawing")

    def test_several_changed_documents_are_asked_about_once(self):
        other = self.desktop.folder / "other.pdf"
        for file in (self.file, other):
            file.write_bytes(numbered_pages(3))
        page = self.open(self.file, other)
        # One that opens later comes into view.
        wait_for("both", lambda: page.count('[data-testid="tab"]') == 2)
        for name in ("contract.pdf", "other.pdf"):
            wait_for(name, lambda: page.run(
                """const tab = [...document.querySelectorAll('[data-testid="tab"]')].find(
                       (one) => one.textContent === arguments[0]);
                   tab?.click();
                   return tab?.ariaSelected === 'true'""", name))
            page.click("thumbnail")
            page.click("delete-pages")
            page.wait('.tab.active [data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+q")
        page.wait(".concerned")
        self.assertEqual(page.run("return document.querySelector('.concerned').children.length"), 2)
        page.click("dialog-confirm")
        self.wait_for_end()
        for file in (self.file, other):
            told = subprocess.run(["pdfinfo", file], capture_output=True, text=True).stdout
            self.assertIn("Pages:           2", told)
