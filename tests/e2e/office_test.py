"""Word, Excel and PowerPoint files in the window."""

from webdriver import wait_for
from window_case import WindowCase, pdf_info


class Office(WindowCase):
    def setUp(self):
        super().setUp()
        self.temporary = self.desktop.folder / "tmp"
        self.temporary.mkdir()
        self.desktop.environment["TMPDIR"] = str(self.temporary)
        self.report = self.desktop.folder / "Izveštaj 100%.doc"
        self.report.write_text(r"{\rtf1 Prva strana\page Druga strana}")

    def new_files(self):
        return list(self.temporary.glob("orvanpdf-*"))

    def test_they_become_new_documents_beside_the_original(self):
        page = self.open()
        broken = self.desktop.folder / "broken.docx"
        broken.write_bytes(b"\x01\x02\x03")
        self.desktop.drop([broken, self.report], 700, 400)
        page.wait('[data-testid="tab-unsaved"]')
        page.wait_gone("dialog")
        self.assertEqual(page.text(".tab.active .tab-name"), "Izveštaj 100%")
        self.assertIn("broken.docx", page.text(".failure-line, .failure-lines, [role=alert]"))
        self.assertEqual(len(self.new_files()), 1)

        self.desktop.press("ctrl+s")
        self.desktop.wait_for_window("Save")
        self.desktop.press("Return")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(pdf_info(self.report.with_suffix(".pdf"), "Pages"), "2")
        self.assertTrue(self.report.read_text().startswith(r"{\rtf1"))
        wait_for("the end of the temporary file", lambda: not self.new_files())

        page.click("home-tab")
        page.wait('[title$="Izveštaj 100%.doc"]')

    def test_escape_gives_up(self):
        engine = self.desktop.folder / "engine"
        engine.write_text("#!/bin/sh\nsleep 60\n")
        engine.chmod(0o700)
        self.desktop.environment["ORVANPDF_SOFFICE_BIN"] = str(engine)
        page = self.open()
        self.desktop.drop([self.report], 700, 400)
        page.wait("dialog")
        wait_for("the engine", self.new_files)
        self.desktop.press("Escape")
        page.wait_gone("dialog")
        wait_for("the end of the conversion", lambda: not self.new_files())
        self.assertEqual(page.count('[data-testid="tab"], [role="alert"]'), 0)

    def test_one_made_in_the_background_leaves_people_at_their_work(self):
        page = self.open(self.file)
        self.wait_for_picture(1)
        self.desktop.drop([self.report], 700, 400)
        page.click("task-hide")
        page.wait('[data-testid="tab-unsaved"]')
        self.assertEqual(page.text(".tab.active .tab-name"), "contract.pdf")

    def test_they_open_though_the_page_ends_meanwhile(self):
        self.open()
        self.desktop.drop([self.report], 700, 400)
        wait_for("the engine", self.new_files)
        self.end_page_process()
        self.save_in_new_page()
        self.confirm_place(self.report.with_suffix(".pdf"))
        wait_for("the end of the temporary files", lambda: not self.new_files())

    def test_without_a_program_the_preferences_tell_how_to_get_one(self):
        marker = self.desktop.folder / "data/com.quenby.orvanpdf/office-engine/installed.json"
        marker.parent.mkdir(parents=True)
        marker.write_text('{"version":"27"}')
        page = self.open()
        self.desktop.drop([self.report], 700, 400)
        page.wait('dialog [data-testid="office-engine"]')
        page.click("office-remove")
        page.wait("dialog + dialog, div + div dialog")
        self.desktop.press("Tab", "Return")
        page.wait_gone('[data-testid="office-remove"]')
        page.click("dialog-confirm")
        page.wait('[data-testid="tab-unsaved"]')
