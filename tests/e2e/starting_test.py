from window_case import WindowCase


class Starting(WindowCase):
    def test_a_second_start_opens_its_file_in_the_running_window(self):
        page = self.open()
        page.wait('[data-testid="start-page"]')
        second = self.desktop.run("contract.pdf", cwd=self.desktop.folder)
        self.assertEqual(second.returncode, 0, second.stderr)
        self.wait_for_picture(1)

    def test_remembers_recent_files(self):
        self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.request_close()
        self.wait_for_end()
        self.open().wait('[data-testid="recent-file"]')

    def test_needs_a_display(self):
        self.desktop.environment["DISPLAY"] = ":nowhere"
        start = self.desktop.run(str(self.file))
        self.assertEqual(start.returncode, 1)
        self.assertIn("no display", start.stderr)
