import json
import re
import subprocess

from webdriver import wait_for
from window_case import PAGE, WindowCase, numbered_pages


def field(name, kind, place, more="", height=20):
    """A widget that is its own field, 200 wide."""
    x, y = place
    return (f"<</Type/Annot/Subtype/Widget/T({name})/FT/{kind}/Rect[{x} {y} {x + 200} {y + height}]"
            f"/F 4/DA(/Helv 12 Tf 0 g)/MK<</BC[0]>>{more}>>")


def script(action, text):
    return f"/AA<</{action}<</S/JavaScript/JS({text})>>>>"


def pdf_of(objects):
    body = "".join(f"{number} 0 obj {content}\nendobj\n"
                   for number, content in enumerate(objects, 1))
    return f"%PDF-1.4\n{body}trailer <</Root 1 0 R>>\n%%EOF\n".encode("latin-1")


def order_form():
    """Two pages: prices with a limit and their sum, and on the second how to pay."""
    fields = [
        field("name", "Tx", (50, 340), "/TU(Your name)/Ff 2"),
        field("first", "Tx", (50, 300),
              script("V", "AFRange_Validate\\(true, 0, true, 100\\);")),
        field("second", "Tx", (50, 260)),
        field("total", "Tx", (50, 220), "/Ff 1" + script(
            "C", 'AFSimple_Calculate\\("SUM", new Array\\("first", "second"\\)\\);')),
        field("paid", "Btn", (50, 340)),
        field("way", "Ch", (50, 300), "/Ff 131072/Opt[(Cash)(Card)(Transfer)]"),
        field("notes", "Tx", (50, 200), "/Ff 4096"),
        field("gifts", "Ch", (50, 100), "/Ff 2097152/Opt[(Card)(Ribbon)(Flowers)]", 60),
        field("greeting", "Tx", (50, 60),
              "/Ff 1" + script("C", 'event.value = "Dear " + getField\\("name"\\).value')),
        field("signature", "Sig", (50, 180)),
    ]
    references = [f"{6 + index} 0 R" for index in range(len(fields))]
    first_page = [*references[:4], references[-1]]
    objects = [
        f"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[{' '.join(references)}]/CO[9 0 R 14 0 R]"
        "/DR<</Font<</Helv 3 0 R>>>>/DA(/Helv 12 Tf 0 g)>>>>",
        "<</Type/Pages/Count 2/Kids[4 0 R 5 0 R]/MediaBox[0 0 400 400]>>",
        "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
        f"<</Type/Page/Parent 2 0 R/Annots[{' '.join(first_page)}]>>",
        f"<</Type/Page/Parent 2 0 R/Annots[{' '.join(references[4:-1])}]>>", *fields]
    return pdf_of(objects)


def values_in(path):
    """As another program reads them."""
    form = json.loads(subprocess.run(["qpdf", "--json=2", "--json-key=acroform", path],
                                     capture_output=True, text=True).stdout)["acroform"]
    def plain(value):
        return value.removeprefix("u:") if isinstance(value, str) else value or ""
    return {one["fullname"]: plain(one["value"]) for one in form["fields"]}


class Forms(WindowCase):
    def open_form(self):
        self.file.write_bytes(order_form())
        page = self.open(self.file)
        page.wait('[data-field="name"]')
        return page

    def wait_for_field(self, name):
        self.page.wait(f'[data-field="{name}"]:focus-within')

    def wait_for_value(self, name, value):
        wait_for(f"{value} in {name}", lambda: self.page.run(
            "return document.querySelector(`[data-field=${arguments[0]}] > *`)?.value", name) == value)

    def write_and_go_on(self, text, following):
        self.desktop.type(text)
        self.desktop.press("Tab")
        self.wait_for_field(following)

    def test_a_form_is_filled_by_keyboard_alone(self):
        page = self.open_form()
        self.desktop.press("Tab")
        self.wait_for_field("name")
        self.write_and_go_on("Ana Petrov", "first")
        self.write_and_go_on("20", "second")
        # The total is read-only.
        self.write_and_go_on("22", "signature")
        self.desktop.press("Tab")
        self.wait_for_field("paid")
        self.wait_for_value("total", "42")
        self.desktop.press("space", "Tab")
        self.wait_for_field("way")
        self.write_and_go_on("tr", "notes")
        self.desktop.type("Ring twice")
        self.desktop.press("Return")
        self.desktop.type("Thank you")
        # Saving takes over what is being typed.
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(values_in(self.file), {
            "name": "Ana Petrov", "first": "20", "second": "22", "total": "42", "paid": "/Yes",
            "way": "Transfer", "notes": "Ring twice\nThank you", "gifts": "", "greeting": "", "signature": ""})
        words = subprocess.run(["pdftotext", self.file, "-"], capture_output=True, text=True).stdout
        for shown in ("Ana Petrov", "42", "Transfer", "Thank you"):
            self.assertIn(shown, words)

        self.desktop.press("ctrl+w")
        page.click("recent-file")
        self.wait_for_value("total", "42")

    def test_answers_are_found(self):
        page = self.open_form()
        self.desktop.press("Tab")
        self.wait_for_field("name")
        self.write_and_go_on("Ana Petrov", "first")
        self.use_drawing_tool("text")
        self.desktop.click(*self.place_on(1, 60, 330))
        page.wait('[data-testid="drawn-text"]:focus')
        self.desktop.type("Petrov too")
        self.desktop.press("Escape", "ctrl+f")
        page.wait('[data-testid="search-words"]:focus')
        self.desktop.type("petrov")
        wait_for("both places", lambda: page.text('[data-testid="search-status"]') == "1 of 2")
        self.desktop.press("Escape", "ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.desktop.press("ctrl+f")
        wait_for("both places in the file", lambda: page.text(
            '[data-testid="search-status"]') == "1 of 2")

    def test_what_is_ticked_looks_so_at_once(self):
        look = "/MK<</BC[0]/CA(8)>>"
        self.file.write_bytes(pdf_of([
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>",
            field("paid", "Btn", (50, 300), look), field("cash", "Btn", (50, 200), "/Ff 32768" + look)]))
        self.open(self.file)
        for name in ("paid", "cash"):
            if name == "cash":  # a click that no tool has a use for counts as any other
                self.use_drawing_tool("rectangle")
            box = f'[data-field="{name}"]'
            left, top = self.middle_of(box)

            def is_marked():
                return self.desktop.ink(left - 8, top - 8, 16, 16)
            self.assertFalse(is_marked())
            self.click_with_mouse(box)
            wait_for(f"the mark in {name}", is_marked)
            self.wait_for_field(name)

    def test_a_new_choice_is_told_as_it_is_seen(self):
        def button(state, y):
            look = f"<</N<</{state} 6 0 R/Off 7 0 R>>>>"
            return (f"<</Subtype/Widget/Parent 8 0 R/Rect[50 {y} 70 {y + 20}]/F 4/AP{look}"
                    f"/AS/{'cash' if state == 'cash' else 'Off'}>>")
        look = "<</Subtype/Form/BBox[0 0 20 20]/Length {}>>stream\n{}\nendstream"
        dot, nothing = "5 5 10 10 re f", ""
        self.file.write_bytes(pdf_of([
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[8 0 R]>>>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>",
            button("cash", 300), button("card", 200), look.format(len(dot), dot), look.format(0, nothing),
            "<</T(way)/FT/Btn/Ff 49152/V/cash/Kids[4 0 R 5 0 R]>>"]))
        page = self.open(self.file)

        def check(*chosen):
            wait_for("the picture", lambda: chosen == tuple(
                bool(self.desktop.ink(x, y, 10, 10)) for x, y in (self.place_on(1, 55, 85), self.place_on(1, 55, 185))))
            page.wait_gone(".covers")
            self.assertEqual(list(chosen), page.run(
                "return [...document.querySelectorAll('[data-field=way] > input')].map((one) => one.checked)"))
        page.wait("[data-field=way] > :checked")
        self.desktop.click(*self.place_on(1, 60, 190))
        page.wait('[data-testid="tab-unsaved"]')
        check(False, True)
        self.desktop.press("Up")
        page.wait("[data-field=way] > :checked:focus")
        check(True, False)
        self.desktop.press("ctrl+z")
        check(False, True)

    def test_what_is_typed_looks_as_it_will_stay(self):
        def low_field(name, y, more):
            return (f"<</Subtype/Widget/T({name})/FT/Tx/Rect[50 {y} 250 {y + 14}]/F 4"
                    f"/DA(/TiRo 12 Tf 0 g){more}>>")
        # The form has no such font, so that it is Helvetica.
        self.file.write_bytes(pdf_of([
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R 7 0 R]>>>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R 7 0 R]>>",
            low_field("name", 300, ""), low_field("amount", 260, "/Q 2"),
            low_field("cells", 180, "/Ff 16777216/MaxLen 8"),
            low_field("town", 220, "/FT/Ch/Ff 131072/Opt[(Ruma)(\\231abalj)]")]))
        self.open(self.file)
        # Letters that the keyboard has not are lost now and then.
        subprocess.run(["setxkbmap", "rs", "latin"], env=self.desktop.environment, check=True)
        for name, keys, value in (("name", "ŠŽČ mill", "ŠŽČ mill"), ("amount", "1,250", "1,250"),
                                  ("cells", "ŽR 25", "ŽR 25"), ("town", "z", "Žabalj")):
            self.click_with_mouse(f'[data-field="{name}"]')
            self.wait_for_field(name)
            self.desktop.type(keys)
            self.wait_for_value(name, value)
            x, y, width, height = self.page.run(
                """const box = document.querySelector(arguments[0]).getBoundingClientRect();
                   return [box.x, box.y, box.width, box.height]""", f'[data-field="{name}"]')
            # Without the arrow of a list, and the frame around the field.
            place = x + 2, y + 1, width - (30 if name == "town" else 5), height - 2
            self.desktop.press("Tab")
            self.page.wait_gone(".covers, .form-field:focus-within" if name == "town" else ".covers")
            stays = wait_for("the picture", lambda: self.desktop.ink(*place))
            # Typed once more: what is seen before the field is left comes to look the same.
            self.desktop.press("shift+Tab")
            self.wait_for_field(name)
            self.desktop.press("ctrl+z")
            wait_for(f"an empty {name}", lambda: not self.desktop.ink(*place))
            self.wait_for_field(name)
            self.desktop.type(keys)

            def stands_there():
                typed = self.desktop.ink(*place)
                return typed and all(abs(one - other) <= 3 for one, other in zip(typed, stays))
            wait_for(f"the letters of {name} at {stays}", stands_there)
            self.assertFalse(self.page.count(".covers"))
            self.wait_for_field(name)

    def test_a_refused_value_stays_until_it_is_given_up(self):
        page = self.open_form()
        self.click_with_mouse('[data-field="first"]')
        self.wait_for_field("first")
        self.write_and_go_on("7", "second")
        self.wait_for_value("total", "7")
        self.desktop.press("shift+Tab")
        self.wait_for_field("first")
        self.desktop.type("700")
        self.desktop.press("Tab")
        page.wait(".field-refusal")
        self.assertEqual(page.run(
            """const boxOf = (one) => one.getBoundingClientRect();
               const words = boxOf(document.querySelector('.field-refusal'));
               // Without their edge, which cannot be seen.
               const covers = ({left, right, top, bottom}) => left < words.right - 4 && right > words.left + 4
                   && top < words.bottom - 4 && bottom > words.top + 4;
               const sheet = boxOf(document.querySelector('.viewer [data-page="1"]'));
               return [words.left >= sheet.left && words.right <= sheet.right,
                       [...document.querySelectorAll('.form-field')].filter((one) => covers(boxOf(one))).length]"""),
                         [True, 0])
        # What is typed next is meant for the next field.
        self.wait_for_field("second")
        self.desktop.type("5")
        self.wait_for_value("second", "5")
        self.wait_for_value("first", "700")
        self.desktop.press("shift+Tab")
        self.wait_for_field("first")
        self.desktop.press("Escape")
        page.wait_gone(".field-refusal")
        self.wait_for_value("first", "7")
        self.assertEqual(page.text(".field-refusal"), "")
        self.click_with_mouse('[data-testid="notice"] button')
        self.wait_for_value("first", "700")

    def test_what_a_field_cannot_show_is_told(self):
        self.file.write_bytes(pdf_of([
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R]>>>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>",
            field("cells", "Tx", (50, 300), "/Ff 16777216/MaxLen 4"), field("next", "Tx", (50, 200))]))
        page = self.open(self.file)
        self.click_with_mouse('[data-field="cells"]')
        self.wait_for_field("cells")
        x, y = self.middle_of('[data-field="cells"]')
        wait_for("the line between two cells", lambda: self.desktop.ink(x - 2, y - 2, 4, 4))
        self.write_and_go_on("123456", "next")
        self.wait_for_notice("cells: This is longer than the form allows here: 6 characters instead of 4.")
        self.assertEqual(page.text(".field-message"), "")
        self.desktop.press("shift+Tab")
        page.wait(".field-message")
        self.desktop.type("1234")
        self.desktop.press("Tab")
        page.wait_gone(".falls-short")

    def test_a_field_in_use_stays_in_place_when_zoomed(self):
        page = self.open_form()
        self.click_with_mouse('[data-field="name"]')
        self.wait_for_field("name")
        place = self.middle_of('[data-field="name"]')
        zoom = page.text('[data-testid="zoom"]')
        self.press_in_page("ctrl+plus", "ctrl+plus")
        wait_for("a larger page", lambda: page.text('[data-testid="zoom"]') != zoom)
        self.assertAlmostEqual(self.middle_of('[data-field="name"]')[1], place[1], delta=3)

    def test_saving_tells_that_a_refused_value_is_not_in_the_file(self):
        page = self.open_form()
        self.click_with_mouse('[data-field="name"]')
        self.wait_for_field("name")
        self.write_and_go_on("Ana", "first")
        self.desktop.type("700")
        self.desktop.press("ctrl+s")
        self.wait_for_notice("is saved")
        self.assertEqual(page.text(".notices"),
                         "“contract.pdf” is saved, but without what you were typing.")
        values = values_in(self.file)
        self.assertEqual((values["name"], values["first"]), ("Ana", ""))
        self.wait_for_value("first", "700")
        page.wait('[data-testid="tab-unsaved"]')

    def test_undo_takes_one_field_and_leads_there(self):
        self.open_form()
        self.click_with_mouse('[data-field="first"]')
        self.wait_for_field("first")
        self.write_and_go_on("5", "second")
        self.write_and_go_on("6", "signature")
        self.wait_for_value("total", "11")
        self.desktop.press("ctrl+z")
        self.wait_for_value("total", "5")
        self.wait_for_field("second")
        self.desktop.press("ctrl+z")
        self.wait_for_field("first")
        self.wait_for_value("first", "")
        self.desktop.press("ctrl+y")
        self.wait_for_value("first", "5")

    def test_what_was_just_typed_is_taken_back_in_its_field(self):
        self.open_form()
        for name, typed in (("first", "5"), ("second", "6")):
            self.click_with_mouse(f'[data-field="{name}"]')
            self.wait_for_field(name)
            self.desktop.type(typed)
            self.wait_for_value(name, typed)
            self.desktop.press("ctrl+z")
            self.wait_for_value(name, "")
            self.desktop.press("ctrl+y")
            self.wait_for_value(name, typed)
            self.wait_for_field(name)
        # Nothing is left to take back here, and what was typed elsewhere stays.
        self.desktop.press("ctrl+f")
        self.page.wait('[data-testid="search-words"]:focus')
        self.desktop.press("ctrl+z")
        self.wait_for_value("second", "6")

    def test_undo_leaves_the_keyboard_in_its_field(self):
        page = self.open_form()
        self.click_with_mouse('[data-field="first"]')
        self.wait_for_field("first")
        self.desktop.type("57")
        self.wait_for_value("first", "57")
        # More often than there is something to take back.
        self.press_in_page("ctrl+z", "ctrl+z", "ctrl+z")
        self.wait_for_value("first", "")
        page.wait('[data-testid="undo"]:disabled')
        self.click_with_mouse('[data-testid="redo"]:not(:disabled)')
        self.wait_for_value("first", "57")
        page.wait('[data-testid="redo"]:disabled')
        self.click_with_mouse('[data-testid="undo"]')
        self.wait_for_value("first", "")
        self.press_in_page("ctrl+z", "ctrl+a")
        self.write_and_go_on("8", "second")
        self.wait_for_value("total", "8")

        self.desktop.type("6")
        self.wait_for_value("second", "6")
        self.press_in_page("ctrl+z", "ctrl+z")
        self.wait_for_field("first")
        self.wait_for_value("first", "")
        self.press_in_page("ctrl+y")
        self.wait_for_value("first", "8")
        self.wait_for_field("first")

    def test_options_are_picked_scripts_run_and_all_is_reset(self):
        page = self.open_form()
        page.click("run-scripts")
        page.wait_gone('[data-testid="form-scripts"]')
        self.click_with_mouse('[data-field="name"]')
        self.wait_for_field("name")
        self.write_and_go_on("Ana", "first")
        self.desktop.press("Tab", "Tab", "Tab")
        self.wait_for_field("paid")
        self.wait_for_value("greeting", "Dear Ana")
        # The second of three lines, as the picture shows them.
        left, top, height = page.run(
            """const box = document.querySelector('[data-field="gifts"]').getBoundingClientRect();
               return [box.left, box.top, box.height]""")
        self.desktop.click(left + 20, top + height * 0.33)
        self.wait_for_field("gifts")
        self.desktop.press("shift+Down", "Return", "ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(values_in(self.file)["gifts"], ["u:Ribbon", "u:Flowers"])
        self.desktop.press("Delete", "Return", "ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(values_in(self.file)["gifts"], "")
        self.use_tool("forms", "reset-form")
        page.click("dialog-confirm")
        self.wait_for_value("name", "")

    def option_at(self, x, y):
        """What poppler shows there of the saved file."""
        return next((word for word, left, top, right, bottom in self.words_of_file()
                     if left < x < right and top < y < bottom), None)

    def words_of_file(self):
        words = subprocess.run(["pdftotext", "-bbox", self.file, "-"], capture_output=True, text=True).stdout
        for *sides, word in re.findall(r'xMin="(.*?)" yMin="(.*?)" xMax="(.*?)" yMax="(.*?)">(.*?)<', words):
            yield word, *map(float, sides)

    def open_lists(self, *lists):
        """Each has a height, more entries, and what another program has drawn."""
        objects = ["<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"]
        fields = ""
        for name, y, height, more, look in lists:
            objects += [field(name, "Ch", (50, y), f"{more}/AP<</N {len(objects) + 5} 0 R>>", height),
                        f"<</Type/XObject/Subtype/Form/BBox[0 0 200 {height}]/Resources<</Font<</Helv 4 0 R>>>>"
                        f"/Length {len(look)}>>stream\n{look}\nendstream"]
            fields += f"{len(objects) + 2} 0 R "
        self.file.write_bytes(pdf_of([
            f"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[{fields}]/DR<</Font<</Helv 4 0 R>>>>>>>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 400]>>",
            f"<</Type/Page/Parent 2 0 R/Annots[{fields}]>>", *objects]))
        page = self.open(self.file)
        page.wait(f'[data-field="{lists[-1][0]}"]')
        return page

    def test_a_list_in_use_shows_what_it_takes(self):
        page = self.open_lists(
            # One row, higher than the room inside the border.
            ("country", 300, 14, "/Opt[( )(Albania)(Senegal)(Serbia)(Spain)]/V( )",
             "BT /Helv 12 Tf 2 1.3 Td ( ) Tj ET"),
            # Its maker leaves it to the viewer.
            ("dish", 200, 60, "/Opt[(Soup)(Salad)(Cake)]/V()", "1 g 0 0 200 60 re f"))

        def check(option, y):
            """The window has the letters where the saved file has them."""
            self.desktop.press("ctrl+s")
            page.wait_gone('[data-testid="tab-unsaved"], .covers')
            self.assertEqual(self.option_at(60, y), option)
            [(left, right)] = [(left, right) for word, left, _, right, _ in self.words_of_file() if word == option]
            (x, top), (end, bottom) = self.place_on(1, 52, y - 5), self.place_on(1, 220, y + 5)

            def is_seen():
                letters = self.desktop.ink(x, top, end - x, bottom - top)
                expected = self.place_on(1, left, 0)[0], self.place_on(1, right, 0)[0]
                return letters and max(abs(x + letters[0] - expected[0]), abs(x + letters[2] - expected[1])) < 4
            wait_for(f"{option} in the window", is_seen)
        self.desktop.click(*self.place_on(1, 60, 93))
        self.wait_for_field("country")
        self.desktop.type("se")
        check("Senegal", 93)
        for key, option in (("Down", "Serbia"), ("End", "Spain"), ("Up", "Serbia"), ("Home", None), ("Down", "Albania")):
            self.desktop.press(key)
            if option:
                check(option, 93)
        self.desktop.click(*self.place_on(1, 60, 163))
        self.wait_for_field("dish")
        check("Salad", 163)
        self.assertEqual(values_in(self.file), {"country": "Albania", "dish": "Salad"})

    def test_lists_keep_and_take_back_a_choice_as_other_fields_do(self):
        page = self.open_lists(("dish", 200, 60, "/Opt[(Soup)(Salad)(Cake)]/V(Soup)", "1 g 0 0 200 60 re f"))

        def wait_for_chosen(option):
            wait_for(option, lambda: page.run(
                "return document.querySelector('[data-field=dish] > *').ariaLabel") == f"dish: {option}")
        self.desktop.click(*self.place_on(1, 60, 163))
        self.desktop.press("Escape")
        page.wait_gone(".form-field:focus-within")
        wait_for_chosen("Salad")
        # The pause after an arrow is not over yet.
        self.desktop.click(*self.place_on(1, 60, 163))
        self.desktop.press("Up", "ctrl+z")
        page.wait('[data-testid="redo"]:not(:disabled)')
        self.wait_for_field("dish")
        wait_for_chosen("Salad")
        self.desktop.click(*self.place_on(1, 60, 178))
        wait_for_chosen("Cake")
        self.desktop.press("ctrl+z")
        wait_for_chosen("Salad")
        self.wait_for_field("dish")
        self.desktop.press("Down", "ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(values_in(self.file), {"dish": "Cake"})

    def test_a_click_into_a_list_picks_what_is_seen_there(self):
        names = [f"Option{number}" for number in range(1, 13)]
        options = "".join(f"({name})" for name in names)
        # Another program has spaced it in its own way, scrolled it, and not marked what is chosen.
        rows = "".join(f"1 0 0 1 2 {48 - 20 * row} Tm ({name}) Tj " for row, name in enumerate(names[5:8]))
        page = self.open_lists(("list", 200, 63, f"/Opt[{options}]/V(Option7)", f"q BT /Helv 12 Tf {rows}ET Q"))

        def save():
            self.desktop.press("ctrl+s")
            page.wait_gone('[data-testid="tab-unsaved"]')
            return values_in(self.file)["list"]
        grounds = [next(self.desktop.seen(*self.place_on(1, 150, y), 1, 1))[0] for y in (145, 160, 188)]
        self.assertEqual([red < 200 for red, _, _ in grounds], [True, False, False])
        chosen = []
        for y in (145, 160, 188):
            self.desktop.click(*self.place_on(1, 70, y))
            self.wait_for_field("list")
            chosen.append(save())
            self.assertEqual(self.option_at(70, y), chosen[-1])
            self.desktop.press("Tab")
            page.wait_gone(".form-field:focus-within, .covers")
        self.assertEqual(chosen, ["Option7", "Option8", "Option10"])
        self.desktop.click(*self.place_on(1, 70, 174))
        self.desktop.press("End")
        self.assertEqual(save(), "Option12")
        self.assertEqual(self.option_at(70, 174), "Option11")
        self.desktop.click(*self.place_on(1, 70, 174))
        self.assertEqual(save(), "Option11")
        # Scrolled with the wheel, away from what is chosen.
        (left, top), (right, bottom) = self.place_on(1, 52, 168), self.place_on(1, 200, 180)
        row = left, top, right - left, bottom - top
        former = self.desktop.ink(*row)
        self.desktop.click(*self.place_on(1, 70, 174), button=4)
        wait_for("other options", lambda: self.desktop.ink(*row) != former)
        seen = self.desktop.ink(*row)
        self.desktop.click(*self.place_on(1, 70, 174))
        self.assertEqual(save(), self.option_at(70, 174))
        # On the ground of what is chosen, the edges of letters are darker.
        for one, other in zip(self.desktop.ink(*row), seen):
            self.assertAlmostEqual(one, other, delta=1)

    def test_tab_leads_through_all_fields_and_out(self):
        # The first one stands below all others, out of sight.
        names = ["below", "name", "town"]
        places = [(50, 20), (50, 1160), (50, 1120)]
        fields = [field(name, "Tx", place) for name, place in zip(names, places)]
        self.file.write_bytes(pdf_of([
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R 5 0 R 6 0 R]>>>>",
            "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 1200]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R 6 0 R]>>", *fields]))
        page = self.open(self.file)
        page.wait('[data-field="name"]')
        self.desktop.press("Tab")
        self.wait_for_field("below")
        self.write_and_go_on("1", "name")
        self.write_and_go_on("2", "town")
        self.desktop.type("3")
        self.desktop.press("Tab")
        page.wait_gone('.viewer:focus-within')
        # Somebody looks at the paper and types on.
        self.desktop.type("hvala lepo")
        self.desktop.press("Return", "Tab")
        self.desktop.type("t v")
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(values_in(self.file), {"below": "1", "name": "2", "town": "3"})
        self.assertEqual(page.count(".tool-panel, dialog"), 0)

    def test_a_click_counts_that_comes_before_the_fields(self):
        # It takes a moment to read so many.
        fields = [field(f"f{index}", "Tx", (50, 300)) for index in range(3000)]
        references = [f"{5 + index} 0 R" for index in range(len(fields))]
        form = self.desktop.folder / "form.pdf"
        form.write_bytes(pdf_of([
            f"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[{' '.join(references)}]>>>>",
            "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 400 400]>>",
            f"<</Type/Page/Parent 2 0 R/Annots[{references[0]}]>>",
            f"<</Type/Page/Parent 2 0 R/Annots[{' '.join(references[1:])}]>>", *fields]))
        page = self.open(self.file)
        page.wait('.viewer [data-page="1"] img')
        self.desktop.run(str(form))
        wait_for("its page", lambda: "form.pdf" in page.text('[role="tab"][aria-selected="true"]')
                 and page.count('.viewer [data-page="1"] img'))
        self.desktop.click(*self.place_on(1, 100, 90))
        self.wait_for_field("f0")

    def test_tab_begins_in_the_document_on_the_screen(self):
        self.file.write_bytes(order_form())
        other = self.desktop.folder / "other.pdf"
        other.write_bytes(order_form())
        page = self.open(self.file, other)
        page.wait('[data-field="name"]')
        self.desktop.press("Tab")
        self.wait_for_field("name")
        self.write_and_go_on("Ana", "first")
        self.write_and_go_on("1", "second")
        self.desktop.press("ctrl+Tab")
        page.wait_gone('[data-field="second"]:focus-within')
        page.wait('[data-field="name"]')
        self.desktop.press("Tab")
        self.wait_for_field("name")
        self.desktop.press("ctrl+Tab")
        self.wait_for_value("name", "Ana")
        self.desktop.press("Tab")
        self.wait_for_field("second")

    def test_tab_never_leads_back_in_a_book(self):
        book = numbered_pages(60)
        for size in (b"[0 0 301 400]", b"[0 0 320 400]"):
            book = book.replace(size, size + b"/Annots[<</Subtype/Link/Rect[9 9 99 99]"
                                b"/A<</S/URI/URI(https://example.org)>>>>]")
        self.file.write_bytes(book)
        page = self.open(self.file)
        page.wait(".page-link")
        self.press_in_page("Tab")
        page.wait(f'{PAGE.format(1)} .page-link:focus')
        self.press_in_page("Tab")
        page.wait(f'{PAGE.format(20)} .page-link:focus')
        self.desktop.press("ctrl+l")
        self.desktop.type("40")
        self.desktop.press("Return")
        self.wait_for_page_number("40")
        self.wait_for_picture(40)
        page.run("document.querySelector('.viewer').focus()")
        top = page.run("return document.querySelector('.viewer').scrollTop")
        self.press_in_page("Tab")
        wait_for("the next part", lambda: not page.run(
            "return document.querySelector('.viewer').contains(document.activeElement)"))
        self.assertEqual(page.run("return document.querySelector('.viewer').scrollTop"), top)

    def test_an_empty_signature_field_asks_to_be_signed(self):
        page = self.open_form()
        self.click_with_mouse('[data-field="signature"]')
        page.wait(".area-frame .box-preview")
        apart = page.run(
            """const [field, frame] = ['[data-field="signature"]', '.area-frame'].map(
                   (selector) => document.querySelector(selector).getBoundingClientRect());
               return Math.hypot(field.x - frame.x, field.y - frame.y, field.right - frame.right)""")
        self.assertLess(apart, 2)

    def test_a_click_into_a_field_ends_a_drawing_tool(self):
        page = self.open_form()
        for kind, name in (("highlight", "first"), ("rectangle", "second"), ("text", "name")):
            self.use_drawing_tool(kind)
            self.write_into(name, "7")
        self.assertEqual(page.count(".viewer .drawing"), 0)
        # Left open from the last paper that was signed.
        page.click("tool-sign")
        page.wait('[data-testid="put-box"]')
        self.write_into("first", "8")
        self.assertEqual(page.count(".area-frame"), 0)

    def write_into(self, name, text):
        self.click_with_mouse(f'[data-field="{name}"]')
        self.wait_for_field(name)
        self.desktop.type(text)
        self.wait_for_value(name, text)

    def test_the_right_button_offers_to_paste(self):
        self.open_form()
        self.write_into("name", "Ana")
        self.desktop.press("ctrl+a", "ctrl+c")
        self.click_with_mouse('[data-field="second"]', button=3)

        def is_pasted():  # the menu takes a moment to come
            self.desktop.press("p")
            return "Ana" in self.page.run("return document.querySelector('[data-field=second] > *').value")
        wait_for("the pasted name", is_pasted)

    def test_forms_are_filled_while_text_can_be_edited(self):
        words = "BT /F 14 Tf 40 250 Td (Name ______________________ and date) Tj ET"
        objects = ["<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[6 0 R]/DR<</Font<</Helv 4 0 R>>>>>>>>",
                   "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 400 300]>>",
                   "<</Type/Page/Parent 2 0 R/Contents 5 0 R/Resources<</Font<</F 4 0 R>>>>/Annots[6 0 R]>>",
                   "<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>",
                   f"<</Length {len(words)}>>stream\n{words}\nendstream",
                   field("name", "Tx", (85, 245))]
        self.file.write_bytes(pdf_of(objects))
        page = self.open(self.file)
        self.use_tool("edit", "edit-text")
        page.wait('[data-testid="paragraph"]')
        self.click_with_mouse('[data-field="name"]')
        self.wait_for_field("name")
        self.desktop.type("Ana")
        self.wait_for_value("name", "Ana")
        # From a paragraph that is being typed into, too.
        self.desktop.click(*self.place_on(1, 45, 45))
        page.wait('[data-testid="paragraph-text"]:focus')
        self.desktop.press("Home")
        self.desktop.type("My ")
        self.click_with_mouse('[data-field="name"]')
        self.wait_for_field("name")
        self.desktop.press("End")
        self.desktop.type(" Kos")
        self.desktop.press("ctrl+s")
        page.wait_gone('[data-testid="tab-unsaved"]')
        self.assertEqual(values_in(self.file)["name"], "Ana Kos")
        text = subprocess.run(["pdftotext", self.file, "-"], capture_output=True, text=True).stdout
        self.assertIn("My Name", text)
