import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text


class Redaction(WindowCase):
    def open_text(self, *pages):
        self.file.write_bytes(pages_of_text(*pages))
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.wait(".text-ground p")
        return page

    def wait_for_marks(self, count):
        wait_for(f"{count} marks", lambda: self.page.count(".redaction-mark") == count)

    def saved_text(self):
        self.save_with_keys()
        text = subprocess.run(["pdftotext", self.file, "-"], capture_output=True, text=True).stdout
        return [line.strip() for line in text.split("\n") if line.strip()]

    def black_out(self):
        self.page.click("redact-apply")
        self.click_with_mouse('[data-testid="dialog-confirm"]')

    def test_searches_marks_and_blacks_out(self):
        page = self.open_text(["Pay Ana Kos now", "Call 011 123 4567"], ["Ana Kos signs", "The end"])
        self.use_tool("protect", "redact")
        page.click("redact-search")
        page.wait('[data-testid="redact-words"]:focus')
        self.desktop.type("ana kos")
        self.desktop.press("Return")
        self.desktop.type("ana kis")
        wait_for("both places", lambda: page.count(".place-row") == 2)
        self.assertEqual(page.text('[data-testid="redact-missing"]'), "Not found: “ana kis”.")
        page.click("redact-mark-found")
        self.wait_for_marks(2)
        page.click("redact-search")
        page.run("""const kind = document.querySelector('[data-testid="redact-kind"]');
                    kind.value = 'phoneNumbers';
                    kind.dispatchEvent(new Event('change', { bubbles: true }))""")
        wait_for("the number", lambda: page.count(".place-row") == 1)
        page.click("redact-mark-found")
        self.wait_for_marks(3)

        self.black_out()
        page.wait('[data-testid="redact-done"]')
        self.wait_for_marks(0)
        page.click("undo")
        self.wait_for_marks(3)
        self.assertIn("Pay Ana Kos now", self.saved_text())
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        text = self.saved_text()
        self.assertIn("The end", text)
        self.assertIn("signs", text)
        for word in ("Ana", "Kos", "4567"):
            self.assertNotIn(word, " ".join(text))
        self.assertNotIn("Kos", page.run("return document.body.textContent"))

    def test_marked_words_are_not_changed(self):
        page = self.open_text(["First of all", "Second line"])
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.click(*self.place_on(1, 50, 48), times=2)
        self.wait_for_marks(1)
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        self.desktop.click(*self.place_on(1, 90, 48))
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.press("ctrl+a", "BackSpace", "ctrl+Return")
        wait_for("the reason", lambda: "are marked to be blacked out" in page.run("return document.body.textContent"))
        self.wait_for_marks(1)

    def test_marks_are_made_and_deleted_on_the_page(self):
        page = self.open_text(["First of all", "Second line"])
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        # Over text, beside it, and a word.
        self.desktop.drag(self.place_on(1, 42, 45), self.place_on(1, 70, 45))
        self.wait_for_marks(1)
        self.desktop.drag(self.place_on(1, 250, 150), self.place_on(1, 350, 200))
        self.wait_for_marks(2)
        self.desktop.click(*self.place_on(1, 50, 105), times=2)
        self.wait_for_marks(3)
        wait_for("the words", lambda: "Second" in page.text('[data-testid="redact-marks-list"]'))

        self.desktop.click(*self.place_on(1, 300, 175))
        self.desktop.press("Delete")
        self.wait_for_marks(2)
        self.desktop.press("ctrl+z")
        self.wait_for_marks(3)
        self.desktop.press("ctrl+a", "Delete")
        self.wait_for_marks(0)
        self.desktop.press("ctrl+z", "ctrl+z", "ctrl+z")
        self.wait_for_marks(1)
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="redact-frame"]')
        page.wait('[data-testid="marked"]')
        self.desktop.press("ctrl+s")
        self.wait_for_notice("is saved. 1 place is marked")

    def test_lines_drawn_beside_text_and_over_fields_mark_these(self):
        field = b"<</Subtype/Widget/FT/Tx/T(a)/V(Ana)/DA(/Helv 12 Tf)/Rect[40 100 200 130]/F 4>>"
        self.file.write_bytes(pages_of_text(["First of all"]).replace(
            b"/Contents 5 0 R", b"/Contents 5 0 R/Annots[20 0 R]").replace(
            b"/Type/Catalog", b"/Type/Catalog/AcroForm<</Fields[20 0 R]>>").replace(
            b"trailer", b"20 0 obj " + field + b"\nendobj\ntrailer"))
        page = self.open(self.file)
        page.wait(".text-ground p")
        page.wait(".form-field")
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.drag(self.place_on(1, 36, 45), self.place_on(1, 71, 46))
        wait_for("the word", lambda: "First" in page.text('[data-testid="redact-marks-list"]'))
        self.desktop.drag(self.place_on(1, 60, 185), self.place_on(1, 90, 185))
        self.wait_for_marks(2)
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        self.assertEqual(self.saved_text(), ["of all"])

    def test_blacked_out_words_never_show_again(self):
        page = self.open_text(["First of all"])
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.drag(self.place_on(1, 42, 45), self.place_on(1, 70, 45))
        self.wait_for_marks(1)
        self.wait_for_picture(1)
        page.run("""const page = document.querySelector('.viewer [data-page="1"]');
                    const former = page.querySelector('img').src;
                    window.bare = 0;
                    (function look() {
                        const isCovered = page.querySelector('.redaction-mark, .redaction-cover');
                        if (page.querySelector('img').src === former && !isCovered) window.bare++;
                        else if (!isCovered) return;
                        requestAnimationFrame(look);
                    })()""")
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        page.wait_gone(".redaction-cover")
        self.assertEqual(page.run("return window.bare"), 0)

    def test_enter_pressed_twice_blacks_nothing_out(self):
        page = self.open_text(["First of all"])
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.drag(self.place_on(1, 42, 45), self.place_on(1, 70, 45))
        self.wait_for_marks(1)
        page.run("""document.querySelector('[data-testid="redact-apply"]').focus()""")
        self.press_in_page("Return")
        page.wait('[data-testid="dialog-cancel"]:focus')
        self.press_in_page("Return")
        page.wait_gone('[data-testid="dialog"]')
        self.wait_for_marks(1)
        self.assertIn("First of all", self.saved_text())

    def refuse_because_of(self, *further):
        """A link, and what else lies partly under a mark."""
        link = b"<</Subtype/Link/Rect[60 245 200 262]/A<</S/URI/URI(https://example.org)>>>>"
        self.file.write_bytes(pages_of_text(["First of all"]).replace(
            b"/Contents 5 0 R", b"/Contents 5 0 R/Annots[" + b"".join([link, *further]) + b"]"))
        page = self.open(self.file)
        page.wait(".text-ground p")
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.drag(self.place_on(1, 42, 45), self.place_on(1, 80, 45))
        self.wait_for_marks(1)
        self.black_out()
        page.wait('[data-testid="redact-refused"]')
        return page

    def test_what_hinders_a_redaction_can_be_covered(self):
        page = self.refuse_because_of()
        page.click("redact-cover")
        self.wait_for_marks(2)
        self.black_out()
        page.wait('[data-testid="redact-done"]')

    def test_what_hinders_a_redaction_is_found(self):
        page = self.refuse_because_of(b"<</Subtype/Square/Rect[45 240 90 255]>>")
        wait_for("what is in the way", lambda: page.count(".redaction-obstacle") == 2)
        page.click("redact-clear")
        page.wait_gone('[data-testid="redact-refused"]')
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        self.assertNotIn("First", " ".join(self.saved_text()))

    def test_attached_files_that_hold_the_words_can_be_removed_at_once(self):
        data = b"<buyer>Ana Kos</buyer>"
        self.file.write_bytes(pages_of_text(["First of all", "Ana Kos"]).replace(
            b"/Type/Catalog", b"/Type/Catalog/Names<</EmbeddedFiles<</Names[(a) 21 0 R]>>>>").replace(
            b"trailer", b"20 0 obj <</Length %d>>stream\n%s\nendstream\nendobj\n"
            b"21 0 obj <</Type/Filespec/F(a.xml)/EF<</F 20 0 R>>>>\nendobj\ntrailer" % (len(data), data)))
        page = self.open(self.file)
        page.wait(".text-ground p")
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.click(*self.place_on(1, 50, 105), times=2)
        self.wait_for_marks(1)
        self.black_out()
        page.wait('[data-testid="redact-refused"]')
        self.assertIn("First", " ".join(self.saved_text()))
        page.run("""document.querySelector('[data-testid="redact-detach"]').focus()""")
        self.press_in_page("Return")
        page.wait_gone('[data-testid="redact-refused"]')
        page.wait('[data-testid="redact-apply"]:focus')
        self.wait_for_marks(1)
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        self.assertEqual(self.saved_text(), ["First of all", "Kos"])
        self.assertIn("0 embedded", subprocess.run(
            ["pdfdetach", "-list", self.file], capture_output=True, text=True).stdout)

    def test_drawings_do_not_come_back_over_the_black(self):
        page = self.open_text(["First of all", "Second line"])
        self.use_drawing_tool("rectangle")
        self.desktop.drag(self.place_on(1, 50, 95), self.place_on(1, 70, 110))
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("Escape", "Escape")
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        self.desktop.drag(self.place_on(1, 42, 105), self.place_on(1, 100, 105))
        self.wait_for_marks(1)
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        self.assertNotIn("Second", " ".join(self.saved_text()))
        self.assertNotIn(b"/Square", subprocess.run(
            ["qpdf", "--qdf", "--object-streams=disable", self.file, "-"], capture_output=True).stdout)

    def test_typed_words_are_found_and_the_panel_tells_what_the_document_is(self):
        page = self.open_text(["First of all"])
        self.use_drawing_tool("text")
        self.desktop.click(*self.place_on(1, 100, 150))
        page.wait('[data-testid="drawn-text"]:focus')
        self.desktop.type("by Ana Kos")
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="drawn-text"]')
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="draw-text"][aria-pressed="true"]')
        self.use_tool("protect", "redact")
        page.click("redact-search")
        page.wait('[data-testid="redact-words"]:focus')
        self.desktop.type("ana")
        wait_for("the typed word", lambda: page.count(".place-row") == 1)
        page.click("redact-mark-found")
        self.wait_for_marks(1)
        self.black_out()
        page.wait('[data-testid="redact-done"]')
        is_back = "What was blacked out is back"
        for marks, told in ((1, True), (0, False)):
            page.click("undo")
            self.wait_for_marks(marks)
            page.wait_gone('[data-testid="redact-done"]')
            wait_for("the panel", lambda: (is_back in page.run("return document.body.textContent")) == told)
        page.click("redo")
        self.wait_for_marks(1)
        page.click("redo")
        page.wait('[data-testid="redact-done"]')
        text = " ".join(self.saved_text())
        self.assertIn("Kos", text)
        self.assertNotIn("Ana", text)

    def test_a_place_that_was_searched_is_not_marked_unasked(self):
        page = self.open_text(["First of all", "Second line"])
        self.desktop.press("ctrl+f")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("Second")
        page.wait('.present-text path[d^="M"]')
        self.desktop.press("Escape")
        page.wait('.selected-text path[d^="M"]')
        self.use_tool("protect", "redact")
        page.wait('[data-testid="redact-frame"]')
        page.wait_gone('.selected-text path[d^="M"]')
        self.desktop.drag(self.place_on(1, 42, 45), self.place_on(1, 300, 45))
        wait_for("what was chosen", lambda: "First of all" in page.text(".tool-panel"))
        self.assertEqual(page.count(".redaction-mark"), 1)

    def test_selected_text_and_whole_pages_are_marked(self):
        page = self.open_text(["First of all", "Second line"], ["Another page"])
        self.desktop.drag(self.place_on(1, 42, 45), self.place_on(1, 300, 105))
        page.wait('.selected-text path[d^="M"]')
        self.desktop.press("m")
        self.wait_for_marks(2)
        self.click_with_mouse('[data-testid="review-marks"]')
        page.click("redact-frame")
        page.wait(".redaction-draft:focus")
        self.desktop.press("Down", "Return")
        self.wait_for_marks(3)
        page.click("side-pages")
        self.click_with_mouse('[data-testid="thumbnail"][data-page="2"]', button=3)
        page.click("redact-pages")
        self.wait_for_marks(4)
