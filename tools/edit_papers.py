"""Small papers as many programs write them, each with a text that gets longer by a line or two: what
people see of a page is the same, and yet one program draws a table row by row and the next one
column by column, one draws a frame as a box and the next one as eight pieces.

papers() answers all of them as Paper."""

from dataclasses import dataclass
from itertools import product

# Helvetica, from the blank on.
WIDTHS = [278, 278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278,
          *[556] * 10, 278, 278, 584, 584, 584, 556, 1015,
          667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778, 667, 778, 722,
          667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556, 333,
          556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556, 556, 556, 333,
          500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584]
WIDTH, HEIGHT = 595, 842
SIZE = 10
LONGER = " and whatever else was agreed upon with the people who live next door since the spring"
SENTENCE = ("The tenant keeps the rooms in good order and tells the owner of every damage as soon as "
            "it is seen, so that it can be mended before it grows. ")


@dataclass
class Paper:
    name: str
    content: bytes
    text: str              # the beginning of the one that gets longer
    more: str = LONGER
    may_be_refused: bool = False

    def write(self, path):
        objects = [b"<</Type/Catalog/Pages 2 0 R>>", b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
                   b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 %d %d]/Contents 4 0 R/Resources<</Font<<"
                   b"/F1 5 0 R/F2 6 0 R>>/XObject<</Im1 7 0 R>>>>>>" % (WIDTH, HEIGHT),
                   b"<</Length %d>>stream\n%s\nendstream" % (len(self.content), self.content)]
        objects += [b"<</Type/Font/Subtype/Type1/Encoding/WinAnsiEncoding/BaseFont/%s>>" % name
                    for name in (b"Helvetica", b"Helvetica-Bold")]
        objects.append(b"<</Type/XObject/Subtype/Image/Width 1/Height 1/BitsPerComponent 8"
                       b"/ColorSpace/DeviceGray/Length 1>>stream\n\x70\nendstream")
        out, places = b"%PDF-1.4\n", []
        for number, text in enumerate(objects, 1):
            places.append(len(out))
            out += b"%d 0 obj\n%s\nendobj\n" % (number, text)
        table = b"".join(b"%010d 00000 n \n" % place for place in places)
        path.write_bytes(out + b"xref\n0 %d\n0000000000 65535 f \n%strailer\n<</Root 1 0 R/Size %d>>\n"
                         b"startxref\n%d\n%%%%EOF" % (len(places) + 1, table, len(places) + 1, len(out)))


def width_of(text, size=SIZE):
    return sum(WIDTHS[ord(letter) - 32] for letter in text) * size / 1000


def broken(text, width, size=SIZE, first=None):
    """The lines of a paragraph. `first` is how wide the first one may be."""
    lines, line = [], ""
    for word in text.split():
        longer = f"{line} {word}".strip()
        if line and width_of(longer, size) > (width if lines or first is None else first):
            lines.append(line)
            longer = word
        line = longer
    return lines + [line]


def text(x, y, words, size=SIZE, font="F1"):
    escaped = words.replace("\\", "\\\\").replace("(", "\\(").replace(")", "\\)")
    return f"BT /{font} {size} Tf {x:.2f} {y:.2f} Td ({escaped}) Tj ET\n"


def to_right(x, y, words, size=SIZE):
    return text(x - width_of(words, size), y, words, size)


def paragraph(x, y, words, width, pitch=12):
    return "".join(text(x, y - i * pitch, line) for i, line in enumerate(broken(words, width)))


def page(body, title="Harbour Road 12"):
    return (text(50, 780, title, 16, "F2") + body + text(270, 30, "Page 1 of 1", 8)).encode()


# How a line between two points, or around a rectangle, may be drawn.
def stroke(x, y, to_x, to_y):
    return f"{x} {y} m {to_x} {to_y} l S\n"


def bar(x, y, to_x, to_y):
    return f"{x} {y} {max(to_x - x, 0.7)} {max(to_y - y, 0.7)} re f\n"


def pieces(x, y, to_x, to_y):
    middle = (x + to_x) / 2, (y + to_y) / 2
    return stroke(x, y, *middle) + stroke(*middle, to_x, to_y)


def picture(x, y, to_x, to_y):
    return f"q {max(to_x - x, 0.7)} 0 0 {max(to_y - y, 0.7)} {x} {y} cm /Im1 Do Q\n"


def around(line, left, bottom, right, top):
    return (line(left, bottom, right, bottom) + line(left, top, right, top) +
            line(left, bottom, left, top) + line(right, bottom, right, top))


def box(left, bottom, right, top):
    return f"{left} {bottom} {right - left} {top - bottom} re S\n"


ROWS = [("03.04.", "Painting of the hall", "480.00"), ("11.04.", "Two locks", "96.50"),
        ("19.04.", "Cleaning after the work", "120.00"), ("02.05.", "Lamps", "1,140.20"),
        ("07.05.", "Repair of the fence", "310.00"), ("21.05.", "Gravel", "88.00"),
        ("30.05.", "Hedge and lawn", "75.00")]
LEFT, RIGHT, TOP, PITCH = 50, 420, 700, 18
EDGES = (LEFT, 120, 340, RIGHT)


def cells(rows, order):
    """The texts of a table, in the order in which a program writes them."""
    drawn = []
    for row, values in enumerate(rows):
        y = TOP - row * PITCH - 13
        for column, words in enumerate(values):
            drawn.append((row, column, to_right(RIGHT - 6, y, words) if column == 2 else
                          text(EDGES[column] + 6, y, words)))
    keys = {"row by row": lambda cell: cell[:2], "column by column": lambda cell: (cell[1], cell[0]),
            "amounts first": lambda cell: (cell[1] != 2, cell[0], cell[1])}
    return "".join(cell[2] for cell in sorted(drawn, key=keys[order]))


def rules(line, count, with_columns):
    bottom = TOP - count * PITCH
    drawn = "".join(line(LEFT, TOP - row * PITCH, RIGHT, TOP - row * PITCH)
                    for row in range(count + 1))
    if with_columns:
        drawn += "".join(line(x, bottom, x, TOP) for x in EDGES)
    return drawn


def boxes(count):
    return "".join(box(left, TOP - (row + 1) * PITCH, right, TOP - row * PITCH)
                   for row in range(count) for left, right in zip(EDGES, EDGES[1:]))


def lines_of_cells(count):
    return "".join(around(bar, left, TOP - (row + 1) * PITCH, right, TOP - row * PITCH)
                   for row in range(count) for left, right in zip(EDGES, EDGES[1:]))


def stripes(count):
    return "".join(f"0.9 g {LEFT} {TOP - (row + 1) * PITCH} {RIGHT - LEFT} {PITCH} re f 0 g\n"
                   for row in range(0, count, 2))


GRIDS = {"no lines": lambda count: "", "rules": lambda count: rules(stroke, count, False),
         "a grid": lambda count: rules(stroke, count, True),
         "a grid in pieces": lambda count: rules(pieces, count, True),
         "thin pictures": lambda count: rules(picture, count, True), "boxes": boxes,
         "lines for each cell": lines_of_cells, "stripes": stripes}


def tables():
    below = TOP - len(ROWS) * PITCH - 30
    end = paragraph(50, below, "The amounts are due within a fortnight. " + SENTENCE, 480)
    for (grid, lines), order in product(GRIDS.items(), ("row by row", "column by column",
                                                        "amounts first")):
        yield Paper(f"statement with {grid}, {order}",
                    page(lines(len(ROWS)) + cells(ROWS, order) + end), ROWS[2][1])
    # Down to the foot of the page.
    many = [(f"{day:02}.06.", f"Watering of bed {day}", f"{day}.50") for day in range(1, 33)]
    for grid in ("no lines", "a grid"):
        yield Paper(f"long statement with {grid}", page(GRIDS[grid](len(many)) +
                                                        cells(many, "row by row")), many[11][1])
    hours = [(day, "8.00 - 12.00", "4.00") for day in ("Monday", "Tuesday", "Wednesday", "Thursday")]
    hours[1] = "Tuesday", "8.00 - 12.00 Hall", "4.00"
    for order in ("row by row", "column by column"):
        yield Paper(f"time sheet, {order}", page(GRIDS["a grid"](4) + cells(hours, order) +
                                                 text(50, 580, "Signature of the worker:")),
                    hours[1][1], " and garden, then the cellar with all of its shelves")


def office_tables():
    """As the office program writes them: each cell is cut to its place, and has its own lines."""
    for lined, striped in product((False, True), (False, True)):
        drawn = stripes(len(ROWS)) if striped else ""
        for row, values in enumerate(ROWS):
            bottom = TOP - (row + 1) * PITCH
            for column, words in enumerate(values):
                left, right = EDGES[column:column + 2]
                place = (to_right(right - 6, bottom + 5, words) if column == 2 else
                         text(left + 6, bottom + 5, words))
                drawn += f"q {left} {bottom} {right - left} {PITCH} re W* n\n{place}Q\n"
        if lined:
            drawn += lines_of_cells(len(ROWS))
        name = "office table" + " with lines" * lined + " with stripes" * striped
        yield Paper(name, page(drawn + text(50, 540, "Payable within a fortnight.")), ROWS[3][1],
                    " and bulbs for all of the rooms, the stairs and the cellar")


def price_lists():
    goods = [("Bread", "2.40"), ("Rolls with seeds", "0.90"), ("Cake with plums", "3.10"),
             ("Coffee", "2.20"), ("Tea", "1.80")]
    left = [text(50, 700 - i * 16, name) for i, (name, _) in enumerate(goods)]
    right = [to_right(250, 700 - i * 16, price) for i, (_, price) in enumerate(goods)]
    second = [text(320, 700 - i * 16, f"Jam no. {i}") + to_right(540, 700 - i * 16, f"{i}.95")
              for i in range(1, 5)]
    for order, texts in (("row by row", [one for row in zip(left, right) for one in row]),
                         ("prices first", right + left)):
        for beside, others in (("", []), (" beside another", second)):
            yield Paper(f"price list{beside}, {order}", page("".join(texts + others) + text(
                50, 590, "We bake every morning but Sundays.")), goods[2][0])


def notices():
    words = "Please keep the gate shut. " + SENTENCE
    frames = {"a box": box, "four lines": lambda *edges: around(stroke, *edges),
              "thin bars": lambda *edges: around(bar, *edges),
              "pieces": lambda *edges: around(pieces, *edges),
              "thin pictures": lambda *edges: around(picture, *edges),
              "a ground": lambda left, bottom, right, top:
                  f"0.85 1 0.85 rg {left} {bottom} {right - left} {top - bottom} re f 0 g\n"}
    for name, frame in frames.items():
        body = (paragraph(50, 740, SENTENCE, 480) + frame(50, 640, 420, 700) +
                paragraph(60, 684, words, 350) + paragraph(50, 610, SENTENCE * 2, 480) +
                text(50, 520, "Anna Berg") + text(300, 520, "Owner"))
        yield Paper(f"notice in {name}", page(body), "Please keep")
    body = (box(50, 640, 420, 700) + stroke(200, 640, 200, 700) + text(60, 684, "Keys and locks") +
            paragraph(210, 684, "Two for each of the tenants.", 200) +
            paragraph(50, 610, SENTENCE * 2, 480))
    yield Paper("frame with two halves", page(body), "Two for each")


def lists():
    crews = ["Boat 1: Anna, Pavle and Mira", "Boat 2: Jovan, Petar and Ivan",
             "Boat 3: Milica, Sofija and Luka", "Boat 4: Marko"]
    in_one = ("BT /F1 10 Tf 13 TL 50 700 Td " +
              " T* ".join(f"({crew}) Tj" for crew in crews) + " ET\n")
    end = paragraph(50, 630, "All boats are back by six. " + SENTENCE, 480)
    more = ", then " + "Marija and Stefan, " * 6 + "Nikola"
    yield Paper("list with labels, one text", page(in_one + end), "Boat 2", more)
    apart = "".join(text(50, 700 - i * 13, crew) for i, crew in enumerate(crews))
    yield Paper("list with labels, many texts", page(apart + end), "Boat 2", more)
    labels = "".join(text(50, 700 - i * 13, crew[:7], font="F2") + text(90, 700 - i * 13, crew[8:])
                     for i, crew in enumerate(crews))
    yield Paper("list with bold labels", page(labels + end), "Boat 2", more)
    points = "".join(text(50, 700 - i * 13, "-") + text(62, 700 - i * 13, crew[8:])
                     for i, crew in enumerate(crews))
    yield Paper("list with dashes", page(points + end), "Jovan", more)


def clauses():
    for name, indent in (("hanging", 30), ("to the margin", 0)):
        for numbers_first in (False, True):
            numbers, words, y = "", "", 700
            for number in range(1, 6):
                clause = broken(f"Clause {number} says this. {SENTENCE * 2}", 480 - indent, first=450)
                numbers += text(50, y, f"{number}.")
                words += "".join(text(50 + (indent if i else 30), y - 12 * i, line)
                                 for i, line in enumerate(clause))
                y -= 12 * len(clause) + 8
            order = numbers + words if numbers_first else words + numbers
            yield Paper(f"clauses, {name}{', numbers first' * numbers_first}", page(order),
                        "Clause 3")


def pages():
    full = "".join(paragraph(50, 740 - i * 57, f"Paragraph {i}. {SENTENCE * 2}", 480)
                   for i in range(12))
    yield Paper("full page", page(full), "Paragraph 4")
    close = "".join(text(50, 740 - i * 12, f"Line {i} of a list that fills the page")
                    for i in range(58))
    yield Paper("full list", page(close), "Line 20", may_be_refused=True)
    columns = "".join(paragraph(x, 740 - i * 74 - shift, f"{name} {i}. {SENTENCE * 2}", 230)
                      for x, shift, name in ((50, 0, "Left"), (310, 5, "Right")) for i in range(6))
    yield Paper("two columns", page(columns), "Left 2")
    heading = text(50, 740, "Rooms", 12, "F2") + text(310, 740, "Garden", 12, "F2")
    level = "".join(paragraph(x, 722 - i * 74, f"{name} {i}. {SENTENCE * 2}", 230)
                    for x, name in ((50, "Left"), (310, "Right")) for i in range(6))
    yield Paper("two columns on one grid", page(heading + level), "Right 1")


def captions():
    cropped = ("q 50 500 300 180 re W n q 400 0 0 300 0 450 cm /Im1 Do Q Q\n")
    end = paragraph(50, 440, SENTENCE * 2, 480)
    yield Paper("caption below a cropped picture", page(
        cropped + text(50, 485, "The hall before the work") + end), "The hall")
    yield Paper("caption on a cropped picture", page(
        cropped + "1 g " + text(60, 520, "The hall before the work") + "0 g " + end), "The hall",
        may_be_refused=True)
    yield Paper("caption above a cropped picture", page(
        text(50, 690, "The hall before the work") + cropped + end), "The hall")


def sheets():
    names = (("Ann Dale", "Mill Lane 5", "Wells"), ("Swan Garage", "Unit 3", "Upper Mill", "Upton"),
             ("Tom Finch", "Harbour Road 12", "Upton"), ("Eve Stone", "Hill Street 1", "Wells"))
    labels = "".join(text(50, 700 - 72 * i - 12 * j, line) for i, lines in enumerate(names)
                     for j, line in enumerate(lines))
    yield Paper("stickers", labels.encode(), "Ann Dale", "\nFlat 2")
    left = (("Phone", "0047 55 01"), ("Languages", "Norwegian", "English"), ("Skills", "Payroll"))
    right = (("Head of accounts", "2019 until today", "Reports to the board."),
             ("Accountant", "2012 to 2019"), ("Business school", "2008 to 2012"))
    columns = ""
    for x, parts, pitch in ((50, left, 12), (250, right, 13)):
        y = 700
        for part in parts:
            columns += "".join(text(x, y - pitch * i, line) for i, line in enumerate(part))
            y -= pitch * len(part) + 14
    yield Paper("life in two columns", page(columns), "0047 55 01", "\n0047 55 02")


def papers():
    for kind in (sheets, office_tables, tables, price_lists, notices, lists, clauses, pages, captions):
        yield from kind()
