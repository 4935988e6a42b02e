import re
import subprocess
import time

from webdriver import wait_for
from window_case import PAGE, WindowCase, pages_of_text, with_table


class Text(WindowCase):
    def open_text(self, *pages):
        self.file.write_bytes(with_table(pages_of_text(*pages)))
        page = self.open(self.file)
        self.wait_for_text(1)
        return page

    def type_at(self, page, x, y, times=1):
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        self.desktop.click(*self.place_on(1, x, y), times=times)
        page.wait('[data-testid="paragraph-text"]:focus')

    def wait_for_text(self, number):
        self.page.wait(f"{PAGE.format(number)} .text-ground p")

    def check_clipboard(self, expected):
        """Pastes into a field made for it until the words come: copying takes a moment."""
        self.page.run("""const field = document.createElement('textarea');
                         field.id = 'pasted';
                         document.body.append(field);
                         field.focus()""")

        def pasted():
            self.page.run("document.getElementById('pasted').value = ''")
            self.desktop.press("ctrl+v")
            time.sleep(0.1)
            return self.page.run("return document.getElementById('pasted').value") == expected

        wait_for(f"{expected!r} on the clipboard", pasted)
        self.page.run("""document.getElementById('pasted').remove();
                         document.querySelector('.viewer').focus()""")

    def test_selects_and_copies_over_two_pages(self):
        page = self.open_text(["First of all", "Second line"], ["Third one", "Fourth and last"])
        self.wait_for_text(2)
        self.desktop.drag(self.place_on(1, 10, 105), self.place_on(2, 390, 45))
        wait_for("marks on both pages", lambda: page.count('.selected-text path[d^="M"]') == 2)
        self.press_in_page("ctrl+c")
        self.check_clipboard("Second line\nThird one")

        page.run("document.querySelector('.viewer').scrollTop = 0")
        self.desktop.click(*self.place_on(1, 45, 45), times=2)
        self.press_in_page("ctrl+shift+Right", "ctrl+c")
        self.check_clipboard("First of")

    def test_a_drag_along_a_row_takes_this_row(self):
        rows = [("Paper", "12", "54.00"), ("Staples", "5", "10.50"), ("Ink", "2", "83.50")]
        self.file.write_bytes(pages_of_text(
            [f"{name}) Tj 150 0 Td ({number}) Tj 100 0 Td ({sum}" for name, number, sum in rows]))
        page = self.open(self.file)
        self.wait_for_text(1)
        self.desktop.drag(self.place_on(1, 41, 105), self.place_on(1, 322, 105))
        page.wait('.selected-text path[d^="M"]')
        self.press_in_page("ctrl+c")
        self.check_clipboard("Staples\t5\t10.50")
        self.desktop.drag(self.place_on(1, 191, 45), self.place_on(1, 196, 165))
        self.press_in_page("ctrl+c")
        self.check_clipboard("12\n5\n2")
        self.press_in_page("shift+Up", "ctrl+c")
        self.check_clipboard("12\n5")

        self.use_tool("protect", "redact")
        wait_for("both marks", lambda: page.count(".redaction-mark") == 2)

    def wait_for_status(self, text):
        wait_for(text, lambda: self.page.text('[data-testid="search-status"]') == text)

    def test_searches_while_people_type(self):
        page = self.open_text(["First of all", "Second word"], ["A word more", "Last word"])
        self.desktop.press("ctrl+f")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("word")
        self.wait_for_status("1 of 3")
        wait_for("marks on both pages", lambda: page.count('.found-text path[d^="M"]') == 2)
        self.desktop.press("Return", "F3")
        self.wait_for_status("3 of 3")
        self.desktop.press("F3")
        self.wait_for_status("1 of 3")
        page.click("search-list")
        wait_for("the words around the places", lambda: "A word more" in page.text(
            '[data-testid="search-results"]'))

        self.desktop.press("Escape")
        page.wait_gone('[data-testid="search-words"]')
        wait_for("the place", lambda: page.count('.selected-text path[d^="M"]') == 1)
        self.press_in_page("ctrl+c")
        self.check_clipboard("word")

        self.desktop.press("ctrl+f")
        self.wait_for_status("1 of 3")
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="search-words"]')
        wait_for("the place", lambda: page.count('.selected-text path[d^="M"]') == 1)
        self.desktop.press("F3")
        self.wait_for_status("2 of 3")

        self.desktop.press("ctrl+f")
        page.write("search-words", "nowhere")
        self.wait_for_status("Not found")

    def test_the_search_has_the_keyboard_from_its_click_on(self):
        page = self.open_text(["First of all"])
        page.wait('[data-testid="side-search"]')
        # What comes after the click, as the next key would.
        page.run("""document.querySelector('[data-testid="side-search"]').click();
                    setTimeout(() => window.hasKeys = document.activeElement.dataset.testid)""")
        wait_for("the next event", lambda: page.run("return 'hasKeys' in window"))
        self.assertEqual(page.run("return window.hasKeys"), "search-words")

    def saved_text(self):
        self.save_with_keys()
        return subprocess.run(["pdftotext", "-layout", self.file, "-"], capture_output=True,
                              text=True).stdout.split("\n")

    def test_replaces_and_takes_it_back(self):
        page = self.open_text(["One word", "Second word"], ["Last word"])
        self.desktop.press("ctrl+h")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("word")
        self.wait_for_status("1 of 3")
        self.desktop.press("Tab")
        page.wait('[data-testid="replace-words"]:focus')
        self.desktop.type("sword")
        wait_for("the keys", lambda: page.run("return document.activeElement.value") == "sword")
        page.click("replace")
        self.wait_for_status("2 of 3")
        page.write("replace-words", "place")
        page.click("replace-all")
        self.wait_for_status("")
        page.click("undo")
        self.wait_for_status("2 of 3")
        self.assertEqual([line.strip() for line in self.saved_text() if line.strip()],
                         ["One sword", "Second word", "Last word"])

    def test_saves_what_is_still_being_replaced(self):
        page = self.open_text(*[["One word", "Second word"]] * 40)
        self.desktop.press("ctrl+h")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("word")
        self.wait_for_status("1 of 80")
        page.write("replace-words", "place")
        page.click("replace-all")
        self.desktop.press("ctrl+s")
        self.wait_for_notice("is saved")
        text = subprocess.run(["pdftotext", self.file, "-"], capture_output=True, text=True).stdout
        self.assertEqual((text.count("place"), text.count("word")), (80, 0))

        # Back and forth again, all is in the file.
        page.click("undo")
        page.wait('[data-testid="tab-unsaved"]')
        page.click("redo")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+w")
        page.wait('[data-testid="start-page"]')

    def test_tells_where_words_could_not_be_replaced(self):
        page = self.open_text(["One nose"], ["Another page"], [") Tj 3 Tr (A nose on a scan"])
        self.desktop.press("ctrl+h")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("nose")
        self.wait_for_status("1 of 2")
        page.write("replace-words", "dog")
        page.click("replace-all")
        self.wait_for_notice("Only 1 of 2 places were replaced. "
                             "Page 3: These words stand in a picture")
        page.wait(".notice.refusal")

    def test_types_at_the_end_of_a_full_line(self):
        next_line = ") Tj 0 -17 Td ("
        page = self.open_text([next_line.join(["These are the first words", "and these the second ones",
                                               "that end here"])])
        self.type_at(page, 90, 48)
        self.desktop.press("End")
        self.desktop.type(" too")
        page.wait('[data-testid="tab-unsaved"]')
        self.assertIn("first words too and these the", " ".join(" ".join(self.saved_text()).split()))

    def test_another_line_can_be_typed_into_at_once(self):
        next_line = ") Tj 0 -17 Td ("
        page = self.open_text([next_line.join(["These are the first words", "and these the second ones",
                                               "that end here"])])
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        for line, word in enumerate([" too", " as well"]):
            self.desktop.click(*self.place_on(1, 90, 48 + 17 * line))
            self.desktop.press("End")
            self.desktop.type(word)
            self.desktop.press("Escape")
        # The first word drives the last one of the second line to the third.
        self.assertIn("first words too and these the second as well ones that",
                      " ".join(" ".join(self.saved_text()).split()))

    def test_all_that_is_pressed_counts_in_its_order(self):
        page = self.open_text(["First of all", "Second line", "Third line"])
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        # A busy page lets clicks and keys overtake each other.
        page.run("""const busy = () => { for (const end = Date.now() + 60; Date.now() < end;); };
                    addEventListener('mousemove', busy, true);
                    addEventListener('keydown', busy, true)""")
        # The paragraphs below make way for a second line.
        grown = 17
        for line, letters in enumerate([" that goes on and on until it needs another line below", "s too", "s"]):
            self.desktop.click(*self.place_on(1, 41, 48 + 60 * line + (grown if line else 0)))
            self.desktop.press("End", "BackSpace")
            self.desktop.type(letters)
        self.desktop.request_close()
        page.wait("dialog")
        page.click("dialog-cancel")
        text = " ".join(" ".join(self.saved_text()).split())
        self.assertIn("First of al that goes on and on until it needs another line below "
                      "Second lins too Third lins",
                      text)

    def test_hyphens_of_old_line_ends_go_while_people_type(self):
        next_line = ") Tj 0 -17 Td ("
        page = self.open_text([next_line.join(["These are nice words al-", "ternative to the others",
                                               "that end here"]), "No alternatives"])
        self.type_at(page, 45, 48)
        self.desktop.press("Home")
        self.desktop.type("Look here ")
        page.wait('[data-testid="tab-unsaved"]')
        self.assertIn("words alternative to", " ".join(" ".join(self.saved_text()).split()))

    def test_a_closing_keeps_its_lines(self):
        page = self.open_text(["With kind regards,) Tj 0 -17 Td (Peter Lindqvist"])
        self.type_at(page, 45, 48)
        self.desktop.press("End")
        self.desktop.type(" yours")
        wait_for("the letters", lambda: "yours" in page.text('[data-testid="paragraph-text"]'))
        self.assertIn("regards, yours\nPeter", page.text('[data-testid="paragraph-text"]'))
        text = [line.strip() for line in self.saved_text()]
        self.assertIn("With kind regards, yours", text)
        self.assertIn("Peter Lindqvist", text)

    def test_what_follows_a_paragraph_that_shrinks_stays_in_sight(self):
        next_line = ") Tj 0 -17 Td ("
        page = self.open_text([next_line.join(["These are the first words", "and these the second ones",
                                               "that end here"]), "What follows them"])
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        self.wait_for_picture(1)
        self.desktop.click(*self.place_on(1, 90, 48))
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.press("ctrl+a")
        self.desktop.type("Less")
        # The picture of it has moved up by two lines, over what hides the former ones.
        wait_for("what follows", lambda: page.run(
            "return document.elementFromPoint(...arguments[0]).tagName",
            self.place_on(1, 60, 72)) == "CANVAS")

    def test_a_new_line_has_its_room_and_the_caret(self):
        page = self.open_text(["First of all", "What follows"])
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        self.wait_for_picture(1)
        self.desktop.click(*self.place_on(1, 60, 48))
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.press("End", "Return")
        wait_for("what follows", lambda: page.run(
            "return document.elementFromPoint(...arguments[0]).tagName",
            self.place_on(1, 60, 122)) == "CANVAS")
        left, top = page.run("""const { x, y } = document.querySelector('.scaled-caret').getBoundingClientRect();
                                return [x, y]""")
        expected = self.place_on(1, 40, 55)
        self.assertAlmostEqual(left, expected[0], delta=3)
        self.assertAlmostEqual(top, expected[1], delta=5)

    def test_tab_goes_on_from_the_text_that_was_left(self):
        page = self.open_text(["First of all", "Second line", "Third line"])
        self.type_at(page, 60, 108)
        self.desktop.press("End")
        self.desktop.type(" too")
        self.desktop.press("Escape", "Tab", "Return")
        wait_for("the next one", lambda: page.text(
            '[data-testid="paragraph-text"]:focus') == "Third line")

    def test_new_words_look_like_those_that_they_replace_or_follow(self):
        page = self.open_text(["By ) Tj 1 0 0 rg (Helen) Tj 0 g ( and ) Tj 1 0 0 rg (Ann) Tj 0 g (, both"])
        self.type_at(page, 70, 48, times=2)
        self.desktop.type("Mary")
        self.desktop.press("End", *["Left"] * 6)
        self.desktop.type("ie")
        self.desktop.press("Home", *["Right"] * 3)
        self.desktop.type("Mrs ")
        page.wait('[data-testid="tab-unsaved"]')
        self.assertIn("By Mrs Mary and Annie, both", " ".join(self.saved_text()))
        drawn = subprocess.run(["pdftohtml", "-xml", "-i", "-stdout", self.file],
                               capture_output=True, text=True).stdout
        red = re.findall('fontspec id="(.)".*color="#ff0000"', drawn)
        words = re.findall(f'font="[{"".join(red)}]">(.*?)</text>', drawn)
        self.assertEqual("".join(words).replace(" ", ""), "MaryAnnie")

    def test_a_cell_opens_wherever_it_is_pressed(self):
        rules = "".join(f"40 {y} m 360 {y} l " for y in (270, 210, 150))
        rules += "".join(f"{x} 150 m {x} 270 l " for x in (40, 200, 360))
        page = self.open_text([f"Barley) Tj ET {rules} S BT /F 14 Tf 320 250 Td (8,250", "Maize"])
        self.type_at(page, 215, 80)
        self.desktop.press("Home", "Delete")
        self.desktop.type("9")
        page.wait('[data-testid="tab-unsaved"]')
        self.assertIn("9,250", " ".join(self.saved_text()))

    def test_an_empty_cell_can_be_filled(self):
        lines = "".join([*(f"{x} 170 m {x} 270 l " for x in (30, 180, 330)),
                         *(f"30 {y} m 330 {y} l " for y in (170, 225, 270))])
        page = self.open_text(["Paper) Tj 150 0 Td (12", f"Ink) Tj ET {lines}S BT ("])
        self.use_tool("edit", "edit-text")
        self.click_with_mouse('[aria-label="Empty cell"]')
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.type("7")
        self.desktop.press("shift+Tab")
        wait_for("the cell before it",
                 lambda: page.text('[data-testid="paragraph-text"]').strip() == "Ink")
        self.assertEqual(" ".join(self.saved_text()).split(), ["Paper", "12", "Ink", "7"])

    def test_digits_typed_without_a_rest_reach_their_cells(self):
        rows = [250, 232, 214]
        lines = "".join([*(f"{x} 205 m {x} 268 l " for x in (40, 140, 240)),
                         *(f"40 {y} m 240 {y} l " for y in (268, 246, 228, 205))])
        cells = " ".join(f"1 0 0 1 {x} {y} Tm ({name}{row}) Tj"
                         for row, y in enumerate(rows) for name, x in (("a", 45), ("b", 145)))
        page = self.open_text([f") Tj ET {lines} S BT /F 10 Tf {cells} ("])
        self.type_at(page, 50, 48)
        self.desktop.press(*["End", "5", "Tab"] * 5, "End", "5")
        wait_for("the last cell", lambda: "b25" in page.text('[data-testid="paragraph-text"]'))
        self.assertEqual(" ".join(self.saved_text()).split(),
                         ["a05", "b05", "a15", "b15", "a25", "b25"])

    def test_text_that_finds_no_room_leads_back_to_its_page(self):
        page = self.open_text(["First of all"], *[["Another page"]] * 9)
        self.type_at(page, 60, 48)
        page.run("document.execCommand('insertText', false, 'and so on '.repeat(300))")
        # It stays in its column meanwhile, and covers nothing below.
        right, bottom = self.place_on(1, 400, 75)
        wait_for("the frame", lambda: page.run(
            """const text = document.querySelector('[data-testid="paragraph-text"]');
               const place = text.getBoundingClientRect();
               return getComputedStyle(text).overflow === 'hidden' &&
                   place.right < arguments[0] && place.bottom < arguments[1]""", right, bottom))
        page.run("document.querySelector('.viewer').scrollTop = 1e6")
        self.wait_for_picture(10)
        page.click("edit-done")
        notice = '[data-testid="notice"][role=alert]'
        page.wait(notice)
        self.assertIn("Page 1: There is no room left", page.text(notice))
        self.assertEqual(page.count('[data-testid="paragraph-text"]'), 0)
        self.click_with_mouse(f"{notice} button")
        page.wait('[data-testid="paragraph-text"]:focus')
        self.assertIn("and so on", page.text('[data-testid="paragraph-text"]'))
        # Whoever turns to another document meanwhile finds nothing of it there.
        other = self.desktop.folder / "other.pdf"
        other.write_bytes(pages_of_text(["Another document"]))
        self.desktop.run(str(other))
        page.wait_gone('[data-testid="paragraph-text"]')
        page.wait_gone(notice)
        self.click_with_mouse('[data-testid="tab"]')
        page.wait('[data-testid="paragraph-text"]')
        self.assertIn("and so on", page.text('[data-testid="paragraph-text"]'))
        self.click_with_mouse('[data-testid="paragraph-text"]')
        # As nothing can come of it, Escape gives it up instead of trying again.
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="paragraph-text"]')
        page.wait_gone('[data-testid="tab-unsaved"]')
        page.wait_gone(notice)

    def test_typing_goes_on_while_it_is_saved(self):
        page = self.open_text(["First of all", "Second line"])
        before = self.file.read_bytes()
        self.type_at(page, 45, 48)
        self.desktop.press("End")
        for letters in (" that goes on and on until it needs", " another line ", "below"):
            self.desktop.type(letters)
            self.desktop.press("ctrl+s")
        self.desktop.type(" it")
        wait_for("the letters", lambda: "below it" in page.text('[data-testid="paragraph-text"]'))
        text = " ".join(" ".join(self.saved_text()).split())
        self.assertEqual(text, "First of all that goes on and on until it needs another line below it "
                               "Second line")
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="paragraph-text"]')
        page.click("undo")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(self.file.read_bytes(), before)

    def test_a_double_click_opens_a_paragraph_with_the_word_selected(self):
        page = self.open_text(["First of all", "Second line"])
        self.type_at(page, 50, 48, times=2)
        self.desktop.type("Last")
        self.desktop.press("Tab")
        wait_for("the next paragraph", lambda: "Second line" in page.text(
            '[data-testid="paragraph-text"]'))
        self.desktop.press("End")
        self.desktop.type(" too")
        self.desktop.press("shift+Tab")
        wait_for("the first paragraph", lambda: "Last of all" in page.text(
            '[data-testid="paragraph-text"]'))
        page.wait('[data-testid="tab-unsaved"]')
        lines = [line.strip() for line in self.saved_text()]
        self.assertIn("Last of all", lines)
        self.assertIn("Second line too", lines)

    def test_a_click_beside_a_slanted_watermark_is_for_the_line_there(self):
        words = ("BT /F 14 Tf 40 200 Td (First of all) Tj ET "
                 "BT /F 80 Tf .707 .707 -.707 .707 90 30 Tm (DRAFT) Tj ET")
        text = pages_of_text([""]).decode("latin-1")
        empty = text[text.index("<</Length"):text.index("endstream") + 9]
        self.file.write_bytes(text.replace(
            empty, f"<</Length {len(words)}>>stream\n{words}\nendstream").encode("latin-1"))
        page = self.open(self.file)
        self.type_at(page, 60, 96)
        for expected in ("First of all", "DRAFT"):
            wait_for(expected, lambda: expected in page.text('[data-testid="paragraph-text"]'))
            self.desktop.click(*self.place_on(1, 170, 150))

    def test_edits_a_paragraph_in_its_place(self):
        page = self.open_text(["First of all", "Second line"], ["Another page"])
        self.type_at(page, 90, 48)
        self.desktop.press("End")
        self.desktop.type(" we agree")
        page.wait('[data-testid="tab-unsaved"]')
        # Saving takes over what is still being typed.
        self.assertIn("First of all we agree", [line.strip() for line in self.saved_text()])

        self.desktop.click(*self.place_on(1, 60, 108))
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.press("ctrl+a", "BackSpace")
        wait_for("the keys", lambda: page.text('[data-testid="paragraph-text"]').strip() == "")
        # Also when a field beside the page has the focus.
        page.wait('[data-testid="edit-size"]')
        page.run("""document.querySelector('[data-testid="edit-size"]').focus()""")
        self.desktop.press("ctrl+Return")
        page.wait_gone('[data-testid="paragraph-text"]')
        self.assertNotIn("Second line", "".join(self.saved_text()))

        self.desktop.click(*self.place_on(1, 60, 48))
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.press("End")
        self.desktop.type(" too")
        self.desktop.press("Escape")
        page.wait_gone('[data-testid="paragraph-text"]')
        self.assertIn("First of all we agree too", [line.strip() for line in self.saved_text()])
