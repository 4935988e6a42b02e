import subprocess

from desktop import PROGRAM
from webdriver import wait_for
from window_case import WindowCase


class Starting(WindowCase):
    def test_a_second_start_opens_its_file_in_the_running_window(self):
        page = self.open()
        page.wait('[data-testid="start-page"]')
        second = self.desktop.run("contract.pdf", cwd=self.desktop.folder)
        self.assertEqual(second.returncode, 0, second.stderr)
        self.wait_for_picture(1)

    def test_a_file_that_others_have_replaced_is_shown_as_it_is_now(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        new = self.file.with_name("new.pdf")
        subprocess.run(["qpdf", "--empty", "--pages", self.file, "1", "--", new], check=True)
        self.assertGreater(page.count(".page"), 1)
        new.replace(self.file)
        self.desktop.run(str(self.file))
        wait_for("the new file", lambda: page.count(".page") == 1)
        wait_for("the end of the former tab", lambda: page.count('[data-testid="tab"]') == 1)

    def test_remembers_recent_files(self):
        self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.request_close()
        self.wait_for_end()
        self.open().wait('[data-testid="recent-file"]')

    def test_starts_anew_with_the_files_of_the_page(self):
        page = self.open()
        page.wait('[data-testid="start-page"]')
        # The driver loses sight of the program here.
        page.run("setTimeout((file) => window.orvan.shell.restart([file]), 100, arguments[0])",
                 str(self.file))

        def runs_with_file():
            return subprocess.run(["pgrep", "-fx", f"{PROGRAM} {self.file}"],
                                  stdout=subprocess.DEVNULL).returncode == 0
        wait_for("the new start", runs_with_file)
        self.desktop.wait_for_window(".*OrvanPDF")
        self.desktop.request_close()
        wait_for("its end", lambda: not runs_with_file())

    def test_needs_a_display(self):
        self.desktop.environment["DISPLAY"] = ":nowhere"
        start = self.desktop.run(str(self.file))
        self.assertEqual(start.returncode, 1)
        self.assertIn("no display", start.stderr)
