import subprocess

from desktop import BUILD
from webdriver import wait_for
from window_case import WindowCase, pages_of_text


class ScreenReader(WindowCase):
    """What people hear who do not see the window."""

    def setUp(self):
        super().setUp()
        del self.desktop.environment["NO_AT_BRIDGE"]

    def read(self):
        return subprocess.run([BUILD / "screen-reader"], env=self.desktop.environment, timeout=60,
                              stdout=subprocess.PIPE, text=True, check=True).stdout

    def test_reads_each_word_of_a_page(self):
        self.file.write_bytes(pages_of_text(["The rent is 500 euros.", "It is paid monthly."]))
        page = self.open(self.file)
        page.wait(".text-ground p")
        words = self.read()
        self.assertIn("paragraph: The |rent |is |500 |euros.", words)
        self.assertIn("paragraph: It |is |paid |monthly.", words)
        self.assertEqual(page.count(".text-ground p"), 2)  # a page that lives on

    def test_reads_a_long_letter_to_its_end(self):
        self.read()  # is in use when the window opens
        self.file.write_bytes(pages_of_text(*([f"This is page {number}."] for number in range(1, 31))))
        page = self.open(self.file)
        wait_for("the words of all pages", lambda: page.count(".text-ground p") == 30)
        words = self.read()
        self.assertIn("paragraph: This |is |page |30.", words)
        # Readers go on from what has the focus, and only if that has text itself.
        self.assertRegex(words, r"focus: Document.*\nlandmark: ")
        self.assertLess(page.count(".viewer img"), 15)

    def test_hears_messages_and_questions(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        reader = self.desktop.start("timeout", "90", BUILD / "screen-reader", "messages",
                                    stdout=subprocess.PIPE, text=True)
        self.addCleanup(reader.stdout.close)
        self.assertEqual(reader.stdout.readline(), "listening\n")
        self.edit_title("Lease")
        self.desktop.press("ctrl+w")
        page.wait("dialog")
        self.assertIn("focus: Save, Save changes to “contract.pdf”? If you don’t save", self.read())
        self.desktop.press("Escape")
        page.wait_gone("dialog")
        self.save_with_keys()
        self.assertEqual(reader.stdout.readline(), "“contract.pdf” is saved.\n")
        self.desktop.press("ctrl+f")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("works")
        self.assertIn("1 of 1: It works: this is the first page.\n", iter(reader.stdout.readline, ""))

    def test_pointer_and_keys_select_nothing_of_the_window(self):
        self.file.write_bytes(pages_of_text(["The rent is 500 euros."]))
        page = self.open(self.file)
        self.wait_for_picture(1)

        def selected():
            return page.run("return getSelection().type")
        side = self.middle_of(".side-panel header")
        self.desktop.drag(side, self.place_on(1, 200, 150))
        self.assertEqual(selected(), "None")
        self.desktop.click(*side, times=2)
        self.assertEqual(selected(), "None")
        page.click("tools-convert")
        page.click("tool-compress")
        page.wait("dialog")
        self.press_in_page("ctrl+a")
        self.assertEqual(selected(), "None")
