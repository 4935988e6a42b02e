import json
import subprocess

from webdriver import wait_for
from window_case import WindowCase, pages_of_text


def fields_of(path):
    """By name: kind, flags and rounded place of each, as another program reads them."""
    subprocess.run(["qpdf", "--check", path], check=True, capture_output=True)
    text = subprocess.run(["qpdf", "--json=2", "--json-key=acroform", "--json-key=qpdf", path],
                          check=True, capture_output=True, text=True).stdout
    told = json.loads(text)
    fields = {}
    for field in told["acroform"]["fields"]:
        widget = told["qpdf"][1][f"obj:{field['annotation']['object']}"]["value"]
        kind = field["fieldtype"], field["fieldflags"]
        fields[field["fullname"]] = *kind, [round(edge) for edge in widget["/Rect"]]
    return fields


class FormAuthoring(WindowCase):
    def prepare_form(self):
        self.file.write_bytes(pages_of_text(["Application"]))
        page = self.open(self.file)
        self.wait_for_picture(1)
        tool = '[data-testid="tool-prepare-form"]'
        page.wait(f'{tool}, [data-testid="tools-forms"]')
        if not page.count(tool):
            page.click("tools-forms")
        page.click("tool-prepare-form")
        return page

    def draw(self, kind, start, end):
        self.page.click(f"field-{kind}")
        self.desktop.drag(self.place_on(1, *start), self.place_on(1, *end))
        # Selected once it is there, to be set up.
        self.page.wait(".prepared-field.selected")

    def names(self):
        return self.page.run("return [...document.querySelectorAll('.prepared-field')]"
                             ".map((field) => field.ariaLabel)")

    def wait_for_names(self, *names):
        wait_for(f"the fields {names}", lambda: self.names() == list(names))

    def save(self):
        self.desktop.press("ctrl+s")
        self.page.wait_gone('[data-testid="tab-unsaved"]')

    def test_three_fields_are_drawn_set_up_aligned_and_undone(self):
        page = self.prepare_form()
        self.draw("text", (100, 100), (250, 120))
        page.write("field-name", "Buyer")
        self.desktop.press("Return")
        self.wait_for_names("Text field Buyer")
        page.write("field-defaultValue", "Ana")
        self.desktop.press("Return")
        self.draw("checkbox", (120, 140), (134, 154))
        self.draw("comboBox", (140, 170), (260, 190))
        page.click("option-add")
        for letters in ("Cash", "Card"):
            wait_for("the next option", lambda: page.run(
                "return document.activeElement.dataset.testid === 'option-label' "
                "&& document.activeElement.value === ''"))
            self.desktop.type(letters)
            self.desktop.press("Return")
        self.desktop.press("Escape")
        names = ["Text field Buyer", "Check box Check Box1", "Drop-down list Combo Box1"]
        self.wait_for_names(*names)
        # What fills them in is out of the way meanwhile.
        self.assertFalse(page.count('[data-layer="fields"]:not([hidden])'))

        self.desktop.press("ctrl+a")
        page.click("arrange-left")
        page.wait('[data-testid="arrange-left"]')
        left_edges = ("return new Set([...document.querySelectorAll('.prepared-field')]"
                      ".map((field) => Math.round(field.getBoundingClientRect().left))).size")
        wait_for("one left edge", lambda: page.run(left_edges) == 1)
        self.save()
        for name, (kind, flags, (left, *_)) in fields_of(self.file).items():
            expected = {"Buyer": ("/Tx", 0), "Check Box1": ("/Btn", 0), "Combo Box1": ("/Ch", 131072)}
            self.assertEqual((kind, flags), expected[name])
            self.assertAlmostEqual(left, 100, delta=1)
        told = subprocess.run(["qpdf", "--json=2", "--json-key=acroform", self.file],
                                 capture_output=True, text=True).stdout
        buyer, _, payment = json.loads(told)["acroform"]["fields"]
        self.assertEqual((buyer["defaultvalue"], buyer["value"]), ("u:Ana", "u:Ana"))
        self.assertEqual(payment["choices"], ["Cash", "Card"])

        # Three drawn, a name, a value, the options, all aligned: seven steps.
        for _ in range(7):
            self.desktop.press("ctrl+z")
        page.wait_gone(".prepared-field")
        wait_for("the first step", lambda: page.count('[data-testid="undo"]:disabled'))

    def test_a_kind_is_kept_and_the_cursor_stays_after_a_new_name(self):
        page = self.prepare_form()
        x, y = self.middle_of('[data-testid="field-text"]')
        self.desktop.click(x, y, times=2)
        for left, height in ((40, 18), (150, 23), (260, 20)):
            self.desktop.drag(self.place_on(1, left, 100), self.place_on(1, left + 90, 100 + height))
            wait_for("the field", lambda: len(self.names()) == left // 100 + 1)
        self.desktop.press("Escape")
        self.desktop.press("ctrl+a")
        page.wait(".prepared-field.selected ~ .prepared-field.selected")
        self.click_with_mouse(".prepared-field:nth-of-type(2)")
        page.wait('[data-testid="field-name"]')
        self.assertEqual(page.count(".prepared-field.selected"), 1)
        self.click_with_mouse('[data-testid="field-name"]')
        self.desktop.press("ctrl+a")
        self.desktop.type("Town")
        self.desktop.press("Tab")
        self.desktop.type("Novi Sad")
        self.wait_for_names("Text field Text1", "Text field Town", "Text field Text3")
        self.desktop.press("Tab")
        self.save()
        told = subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", self.file],
                              capture_output=True, text=True).stdout
        objects = [one.get("value") for one in json.loads(told)["qpdf"][1].values()]
        fields = [one for one in objects if isinstance(one, dict) and one.get("/FT") == "/Tx"]
        self.assertEqual({one["/DA"] for one in fields}, {"u:/Helv 12 Tf 0 g"})
        self.assertIn(("u:Town", "u:Novi Sad"), [(one["/T"], one.get("/DV")) for one in fields])

    def test_radio_buttons_are_placed_by_keyboard_and_visited_in_turn(self):
        page = self.prepare_form()
        page.click("field-radioButton")
        page.write("radio-group-name", "Payment")
        for number in range(1, 3):
            page.run("document.querySelector('[data-testid=\"field-in-middle\"]').focus()")
            self.desktop.press("Return")
            wait_for(f"{number} buttons", lambda: len(self.names()) == number)
        self.wait_for_names("Radio button Payment: Choice1", "Radio button Payment: Choice2")
        self.desktop.press("Escape")
        page.click("tab-order")
        page.wait('.prepared-field[data-number="2"]')
        for number in "21":
            x, y = self.middle_of(f'.prepared-field[aria-label$="Choice{number}"]')
            self.desktop.click(x, y)
        self.wait_for_names(*(f"{place}. Radio button Payment: Choice{number}"
                              for place, number in ((1, 2), (2, 1))))
