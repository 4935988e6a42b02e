import json
import stat
import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text


def pages_with(annotations, count=3):
    """A PDF of so many pages, the first with these annotations."""
    kids = " ".join(f"{3 + index} 0 R" for index in range(count))
    pages = "".join(f"{3 + index} 0 obj <</Type/Page/Parent 2 0 R"
                    f"{f'/Annots[{annotations}]' if index == 0 else ''}>> endobj\n"
                    for index in range(count))
    return ("%PDF-1.4\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
            f"2 0 obj <</Type/Pages/Count {count}/Kids[{kids}]/MediaBox[0 0 400 300]>> endobj\n"
            f"{pages}trailer <</Root 1 0 R>>\n%%EOF\n").encode()


def link(address, rect):
    return f"<</Subtype/Link/Rect[{rect}]/A<</S/URI/URI({address})>>>>"


def objects_of(path):
    """All dictionaries of the file that are objects of their own."""
    told = subprocess.run(["qpdf", "--json", path], capture_output=True, text=True).stdout
    objects = json.loads(told)["qpdf"][1].values()
    return [one["value"] for one in objects if isinstance(one.get("value"), dict)]


def comments_in(path):
    """Kind, author and words of each."""
    return sorted((one["/Subtype"], one["/T"][2:], one["/Contents"][2:])
                  for one in objects_of(path) if "/T" in one and "/Contents" in one)


def addresses_in(path):
    return sorted(one["/A"]["/URI"][2:] for one in objects_of(path) if one.get("/Subtype") == "/Link")


def outline_of(path):
    """Titles with page numbers and what stands below them."""
    answer = subprocess.run(["qpdf", "--json", "--json-key=outlines", path],
                            capture_output=True, text=True).stdout
    def plain(entries):
        return [(one["title"], one["destpageposfrom1"], plain(one["kids"])) for one in entries]
    return plain(json.loads(answer)["outlines"])


class Markup(WindowCase):
    def note_opened_addresses(self):
        """Makes a program the default one for web addresses that only writes them down."""
        opened = self.desktop.folder / "opened"
        browser = self.desktop.folder / "browser"
        browser.write_text(f'#!/bin/sh\necho "$1" >> {opened}\n')
        browser.chmod(browser.stat().st_mode | stat.S_IXUSR)
        programs = self.desktop.folder / "data/applications"
        programs.mkdir(parents=True)
        scheme = "x-scheme-handler/https"
        (programs / "browser.desktop").write_text(
            f"[Desktop Entry]\nType=Application\nName=Browser\nExec={browser} %u\nMimeType={scheme};\n")
        (programs / "mimeapps.list").write_text(f"[Default Applications]\n{scheme}=browser.desktop\n")
        return lambda: opened.read_text().split() if opened.exists() else []

    def test_asks_before_a_link_is_opened(self):
        opened = self.note_opened_addresses()
        self.file.write_bytes(pages_with(link("https://example.org/terms", "40 200 200 240") +
                                         link("javascript:alert\\(1\\)", "40 100 200 140")))
        page = self.open(self.file)
        page.wait('.page-link[title="https://example.org/terms"]')
        self.assertEqual(page.count(".page-link"), 1)
        self.click_with_mouse(".page-link")
        page.wait(".link-address")
        self.assertEqual(page.text(".link-address"), "https://example.org/terms")
        page.click("dialog-cancel")
        page.wait_gone(".link-address")
        self.assertEqual(opened(), [])

        self.click_with_mouse(".page-link")
        self.click_with_mouse('[data-testid="dialog-confirm"]')
        wait_for("the browser", lambda: opened() == ["https://example.org/terms"])

    def test_tells_that_nothing_opens_an_address(self):
        self.file.write_bytes(pages_with(link("https://example.org/terms", "40 200 200 240")))
        page = self.open(self.file)
        self.click_with_mouse(".page-link")
        self.click_with_mouse('[data-testid="dialog-confirm"]')
        page.wait('[data-testid="notice"]')
        self.assertIn("https://example.org/terms", page.text('[data-testid="notice"]'))

    def test_links_are_drawn_and_deleted(self):
        self.file.write_bytes(pages_with(link("https://old.example.org", "40 100 200 140")))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "links")
        page.wait(".link-frame")
        self.desktop.drag(self.place_on(1, 100, 30), self.place_on(1, 300, 60))
        page.wait('[data-testid="link-address"]:focus')
        self.desktop.type("ftp://example.org")
        self.desktop.press("Return")
        page.wait('[data-testid="link-failure"]')
        self.desktop.press("ctrl+a")
        self.desktop.type("https://example.org/new")
        self.desktop.press("Return")
        wait_for("the new link", lambda: page.count(".link-frame") == 2)

        self.click_with_mouse('.link-frame[title="https://old.example.org"]')
        self.desktop.press("Delete")
        wait_for("one link", lambda: page.count('[data-testid="link"]') == 1)
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        [found] = [one for one in objects_of(self.file) if one.get("/Subtype") == "/Link"]
        self.assertEqual(found["/A"]["/URI"], "u:https://example.org/new")
        for number, expected in zip(found["/Rect"], [100, 240, 300, 270]):
            self.assertAlmostEqual(number, expected, delta=2)

    def type_link(self, top, address):
        self.page.wait_gone('[data-testid="link-address"]')
        self.desktop.drag(self.place_on(1, 100, top), self.place_on(1, 300, top + 30))
        self.page.wait('[data-testid="link-address"]:focus')
        self.desktop.type(address)

    def save(self):
        self.page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+s")
        self.page.wait_gone('[data-testid="tab-unsaved"]')

    def test_saving_and_closing_count_a_link_that_is_being_typed(self):
        self.file.write_bytes(pages_with(""))
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.use_tool("edit", "links")
        page.wait('[data-testid="link-new"]')
        self.type_link(30, "https://example.org/first")
        self.desktop.press("Return")
        page.wait(".link-frame")
        self.type_link(80, "ftp://example.org")
        self.desktop.press("ctrl+s")
        self.wait_for_notice("is saved, but without")
        self.assertEqual(addresses_in(self.file), ["https://example.org/first"])

        page.wait('[data-testid="link-failure"]')
        page.wait('[data-testid="link-address"]:focus')
        self.desktop.press("ctrl+a")
        self.desktop.type("example.org/second")
        self.save()
        self.assertEqual(addresses_in(self.file),
                         ["https://example.org/first", "https://example.org/second"])
        self.wait_for_notice("is saved.")
        self.assertNotIn("without", page.text(".notices"))

        self.type_link(130, "https://example.org/third")
        self.desktop.press("ctrl+w")
        page.click("dialog-confirm")
        page.wait('[data-testid="recent-file"]')
        self.assertIn("https://example.org/third", addresses_in(self.file))

    def wait_for_bookmarks(self, *expected):
        """Each as its level and title."""
        wait_for(f"the bookmarks {expected}", lambda: self.page.run(
            """return [...document.querySelectorAll('.bookmark')].map((row) =>
                   `${row.ariaLevel} ${row.querySelector('.bookmark-title')?.textContent}`)"""
        ) == list(expected))

    def place_of_bookmark(self, number):
        return [round(value) for value in self.middle_of(f".bookmark:nth-child({number})")]

    def enter_title(self, title):
        self.page.wait('[data-testid="bookmark-title"]:focus')
        self.desktop.type(title)
        self.desktop.press("Return")

    def test_bookmarks_are_made_and_put_in_order(self):
        self.file.write_bytes(pages_with(""))
        page = self.open(self.file)
        page.click("side-bookmarks")
        self.click_with_mouse('[data-testid="bookmark-add"]:not(:disabled)')
        self.enter_title("Start")
        self.wait_for_bookmarks("1 Start")
        self.desktop.press("Escape", "End")
        self.wait_for_page_number("3")
        self.click_with_mouse('[data-testid="bookmark-add"]:not(:disabled)')
        self.enter_title("End")
        self.wait_for_bookmarks("1 Start", "1 End")

        self.desktop.drag(self.place_of_bookmark(2), self.place_of_bookmark(1))
        self.wait_for_bookmarks("1 Start", "2 End")
        self.desktop.click(*self.place_of_bookmark(1))
        self.wait_for_page_number("1")
        self.desktop.press("F2")
        self.enter_title("Terms")
        self.wait_for_bookmarks("1 Terms", "2 End")
        self.desktop.press("Delete")
        self.wait_for_bookmarks()
        self.desktop.press("ctrl+z")
        wait_for("the former bookmarks", lambda: page.count(".bookmark"))

        # Saving and closing count what is still being typed.
        self.desktop.click(*self.place_of_bookmark(1))
        self.desktop.press("F2")
        page.wait('[data-testid="bookmark-title"]:focus')
        self.desktop.type("Rules")
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(outline_of(self.file), [("Rules", 1, [("End", 3, [])])])
        self.desktop.type(" of all")
        page.wait('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(outline_of(self.file), [("Rules of all", 1, [("End", 3, [])])])
        self.desktop.type("Lost?")
        self.desktop.press("ctrl+w")
        page.wait("dialog")

    def write_comment(self, text):
        self.page.wait('[data-testid="comment-text"]:focus')
        self.desktop.type(text)
        self.desktop.press("ctrl+Return")
        self.page.wait_gone('[data-testid="comment-text"]')

    def wait_for_comments(self, *expected):
        wait_for(f"the comments {expected}", lambda: self.page.run(
            """return [...document.querySelectorAll('[data-testid="comment"] > p')].map(
                   (words) => words.textContent)""") == list(expected))

    def test_a_note_is_answered_and_done(self):
        self.file.write_bytes(pages_with(""))
        page = self.open(self.file)
        self.wait_for_picture(1)
        page.click("tool-comments")
        page.click("comment-add")
        self.click_with_mouse('.viewer [data-page="1"]')
        page.write("comment-author", "Ana")
        page.click("comment-text")
        self.write_comment("Why so much?")
        self.wait_for_comments("Why so much?")

        page.wait(".comment-mark")
        self.click_with_mouse(".comment-mark")
        page.wait('[data-testid="comment-thread"][aria-current="true"]')
        page.click("comment-reply")
        self.write_comment("Ask Vera")
        self.wait_for_comments("Why so much?", "Ask Vera")
        page.click("comment-menu")
        page.click("comment-edit")
        page.wait('[data-testid="comment-text"]:focus')
        self.desktop.press("ctrl+a")
        self.write_comment("Why so little?")
        self.wait_for_comments("Why so little?", "Ask Vera")
        self.click_with_mouse(".comment-thread .check input")
        page.wait('[data-testid="comment-thread"][data-done="true"]')

        page.click("comment-menu")
        page.click("comment-delete")
        self.wait_for_comments()
        self.desktop.press("ctrl+z")
        self.wait_for_comments("Why so little?", "Ask Vera")
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        shown = subprocess.run(["qpdf", "--qdf", "--object-streams=disable", self.file, "-"],
                               capture_output=True).stdout
        for part in (b"(Why so little?)", b"(Ask Vera)", b"(Completed)", b"(Ana)"):
            self.assertIn(part, shown)

    def begin_note(self, x, y):
        self.page.click("comment-add")
        self.page.wait('[data-testid="comment-add"][aria-pressed="true"]')
        self.desktop.click(*self.place_on(1, x, y))

    def begin_on_line(self, y):
        self.desktop.drag(self.place_on(1, 10, y), self.place_on(1, 390, y))
        self.page.wait('.selected-text path[d^="M"]')
        self.desktop.press("n")
        self.page.wait_gone('.selected-text path[d^="M"]')

    def wait_for_typed(self, text):
        wait_for(f"'{text}' in the comment", lambda: self.page.run(
            """return document.querySelector('[data-testid="comment-text"]:focus')?.value""") == text)

    def type_comment(self, text):
        self.wait_for_typed("")
        self.desktop.type(text)
        self.wait_for_typed(text)

    def open_comments(self):
        self.file.write_bytes(pages_of_text(["First of all", "Second line"]))
        page = self.open(self.file)
        page.click("tool-comments")
        page.wait('[data-testid="comment-add"]')
        page.wait(".text-ground p")
        return page

    def test_each_new_note_gets_the_keys(self):
        page = self.open_comments()
        for x, words in ((200, "Left"), (300, "Right")):
            self.begin_note(x, 20)
            self.type_comment(words)
            self.desktop.press("ctrl+Return")
            page.wait_gone('[data-testid="comment-text"]')
        self.save()
        self.assertEqual([words for _, _, words in comments_in(self.file)], ["Left", "Right"])

    def test_the_next_comment_finishes_the_one_before(self):
        page = self.open_comments()
        self.begin_note(200, 20)
        self.type_comment("Left")
        self.begin_note(300, 20)
        self.type_comment("Right")
        self.begin_on_line(45)
        self.type_comment("Upper")
        self.begin_on_line(105)
        self.type_comment("Lower")
        page.click("comment-reply")
        self.type_comment("Answer")
        self.save()
        self.assertEqual(comments_in(self.file), [
            ("/Highlight", "", "Lower"), ("/Highlight", "", "Upper"),
            ("/Text", "", "Answer"), ("/Text", "", "Left"), ("/Text", "", "Right")])

    def test_a_name_counts_that_is_given_after_saving(self):
        page = self.open_comments()
        expected = []
        for kind, words, begin in [("/Text", "Note", lambda: self.begin_note(300, 20)),
                                   ("/Text", "Answer", lambda: page.click("comment-reply")),
                                   ("/Highlight", "Line", lambda: self.begin_on_line(105))]:
            begin()
            self.type_comment(words)
            self.save()
            self.click_with_mouse('[data-testid="comment-author"]')
            self.desktop.type("Mira Kos")
            self.desktop.press("ctrl+s")
            expected.append((kind, "Mira Kos", words))
            wait_for("the name in the file", lambda: comments_in(self.file) == sorted(expected))
            page.wait_gone('[data-testid="tab-unsaved"]')
            # Without a name the next comment asks for one again.
            self.desktop.press("ctrl+a", "BackSpace")
            page.click("comment-save")
            page.wait_gone('[data-testid="comment-text"]')
            self.save()
            expected[-1] = (kind, "", words)
            self.assertEqual(comments_in(self.file), sorted(expected))
        self.wait_for_comments("Note", "Answer", "Line")
        [note] = [one for one in objects_of(self.file) if one.get("/Contents") == "u:Note"]
        self.assertAlmostEqual(note["/Rect"][0], 300, delta=2)
        self.assertAlmostEqual(note["/Rect"][3], 280, delta=2)

    def test_selected_text_is_commented(self):
        self.file.write_bytes(pages_of_text(["First of all", "Second line", "Third one"]))
        page = self.open(self.file)
        page.wait(".text-ground p")
        self.desktop.drag(self.place_on(1, 10, 45), self.place_on(1, 390, 105))
        page.wait('.selected-text path[d^="M"]')
        self.desktop.press("n")
        page.write("comment-author", "Ana")
        page.click("comment-text")
        self.desktop.type("Why")
        self.desktop.press("ctrl+s")
        # Typing goes on, and what is typed changes the comment that was saved.
        self.write_comment(" twice?")
        self.wait_for_comments("Why twice?")
        page.wait(".comment-mark")
        self.assertEqual(page.count(".comment-mark"), 1)

        # One thing for the user: it is selected, moved and deleted as a whole.
        self.click_with_mouse(".comment-mark span")
        page.wait('[data-testid="comment-thread"][aria-current="true"]')
        self.desktop.press("shift+Right", "shift+Right", "ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        [mark] = [one for one in objects_of(self.file) if one.get("/Subtype") == "/Highlight"]
        self.assertEqual(mark["/Contents"], "u:Why twice?")
        self.assertEqual(len(mark["/QuadPoints"]), 16)
        self.assertAlmostEqual(mark["/QuadPoints"][0], 60, delta=3)
        self.desktop.press("Delete")
        self.wait_for_comments()
        self.desktop.press("ctrl+z", "ctrl+z")
        self.wait_for_comments("Why twice?")
