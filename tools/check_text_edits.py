#!/usr/bin/env python3
"""Changes the text of every PDF below a folder and looks what else changed.

    tools/check_text_edits.py DIR [-j JOBS]

On the first page with text a word gets its letters in another order, another one gets a letter that
most fonts lack, two numbers get other digits, and one digit more. In the longest paragraph five
words are inserted and five others deleted, and a cell in the middle of a table gets a word more and
then a line more, each in a copy of its own. A file fails

- when any other word is lost or changed for pdftotext, or has left its place: digits in another
  order change nothing but the number, a longer number and a changed word move only what stands in
  the same run of words, and a paragraph what stands below it, if it has more lines or fewer,
- when words lie on each other, ink leaves the margins, or texts that shared a line or a row of a
  table no longer do,
- when other pixels change than those of the word or its line,
- when qpdf --check finds more wrong than before, and when the program crashes.

An edit may be refused: those are counted by reason. Ends with status 1 when any file failed.
"""

import re
import subprocess
import tempfile
from pathlib import Path

from edited_text import (changed_words, covered_word, draw, ink_outside, is_within,
                         keeps_its_middle_or_end, moved_words, needless_move, parted_line,
                         read_words, reads_alike, run_of_words, torn_row)
from every_pdf import check_every_pdf
from program import Program, Refused, damage

TIME_LIMIT = 90
MOST_PAGES = 5  # that are searched for text
FINE = {"good", "good, in another font", "nothing to edit", "refused"}


class NothingToEdit(Exception):
    pass


class Edit:
    """New text for a block. `area` is what it may touch, in parts of the page; None: all of it.
    `word` is where the changed word stands, and `keeps_width` whether it takes as much room."""

    def __init__(self, name, block, text, area=None, word=None, keeps_width=False, is_cell=False):
        self.name, self.block, self.text, self.area = name, block, text, area
        self.word, self.keeps_width, self.is_cell = word, keeps_width, is_cell


def text_of(block):
    return "".join(run["text"] for run in block["runs"])


def is_editable(block):
    return block["editable"] and not block["overImage"] and block["direction"] == "ltr"


def changed_word(word):
    """The same letters, the first and the last where they were."""
    return word[0] + word[1:-1][::-1] + word[-1]


def with_rare_letter(word):
    """As wide as it was, or nearly."""
    return word.replace("o", "\u0151", 1)


def other_digits(number):
    """The same digits from the last to the first, so that they take as much room."""
    digits = [letter for letter in number if letter.isdigit()]
    return "".join(digits.pop() if letter.isdigit() else letter for letter in number)


def longer_number(number):
    return "1" + number


WORD = r"[^\W\d_]{4,}"
NUMBER = r"(?<![\w.,])\d[\d.,]*\d(?![\w.,])"


def edits_of(layout, size, pattern, changed, keeps_width=False):
    """One for each match that this changes."""
    for block in filter(is_editable, layout["blocks"]):
        for index, run in enumerate(block["runs"]):
            is_whole = len(run["charBoxes"]) >= len(run["text"].lstrip("\n "))
            for match in re.finditer(pattern, run["text"]) if is_whole else ():
                if changed(match[0]) == match[0]:
                    continue
                texts = [other["text"] for other in block["runs"]]
                texts[index] = (run["text"][:match.start()] + changed(match[0]) +
                                run["text"][match.end():])
                word = place_of_word(run, match)
                area = around(word, run, size) if keeps_width else line_around(word, run, size)
                yield Edit("changed " + match[0] + " to " + changed(match[0]), block,
                           "".join(texts), area, word, keeps_width)


def word_edit(layout, size, changed):
    return next(edits_of(layout, size, WORD, changed), None)


def number_edits(layout, size):
    """Two numbers, as they stand in running text and in columns, of the same length and longer."""
    for changed, keeps_width in ((other_digits, True), (longer_number, False)):
        edits = list(edits_of(layout, size, NUMBER, changed, keeps_width))
        yield from {id(edit): edit for edit in (edits[len(edits) // 2:][:1] + edits[-1:])}.values()


def place_of_word(run, match):
    boxes = run["charBoxes"][match.start() - len(run["text"]):][:len(match[0])]
    return (min(box["x"] for box in boxes), min(box["y"] for box in boxes),
            max(box["x"] + box["width"] for box in boxes),
            max(box["y"] + box["height"] for box in boxes))


def around(word, run, size):
    """The word itself, with room for what letters reach beyond their boxes."""
    room = abs(run["size"]) * 0.3
    return (word[0] - room / size["width"], word[1] - room / size["height"],
            word[2] + room / size["width"], word[3] + room / size["height"])


def line_around(word, run, size):
    """The word's line, with room for accents."""
    left, top, right, bottom = word
    if (bottom - top) * size["height"] > (right - left) * size["width"]:  # turned text
        room = abs(run["size"]) * 0.6 / size["width"]
        return left - room, 0, right + room, 1
    room = abs(run["size"]) * 0.6 / size["height"]
    return 0, top - room, 1, bottom + room


def paragraph_edits(layout):
    """Inserts five words into the longest paragraph, and deletes five others."""
    blocks = [block for block in layout["blocks"] if is_editable(block)]
    longest = max(blocks, key=lambda block: len(text_of(block).split()), default=None)
    if not longest or len(text_of(longest).split()) < 15:
        return
    text = text_of(longest)
    words = list(re.finditer(r"\S+", text))
    middle = len(words) // 2
    more = " ".join(word[0] for word in words[1:6])
    place = words[middle].start()
    yield Edit("inserted " + more, longest, text[:place] + more + " " + text[place:])
    gone = text[place:words[middle + 5].start()]
    yield Edit("deleted " + gone, longest, text[:place] + text[words[middle + 5].start():])


def cell_edits(layout):
    """One word more for a cell of a table, and one line more."""
    cells = [block for block in layout["blocks"]
             if is_editable(block) and block["kind"] == "cell" and re.search(WORD, text_of(block))]
    if not cells:
        return
    cell = cells[len(cells) // 2]
    text = text_of(cell)
    word = re.search(WORD, text)[0]
    yield Edit("a word more: " + word, cell, f"{text} {word}", is_cell=True)
    yield Edit("a line more: " + word, cell, f"{text} {word} with some words more", is_cell=True)


def is_same_colour(old, new):
    """Poppler rounds a little differently when it draws a written copy."""
    return old == new or all(abs(a - b) <= 8 for a, b in zip(old, new))


def is_same_outside(before, after, area):
    width, height, old = before
    if after[:2] != before[:2]:
        return False
    new = after[2]
    left, top, right, bottom = area
    first, last = max(int(left * width), 0) * 3, min(int(right * width) + 1, width) * 3
    for y in range(height):
        begin = y * width * 3
        end = begin + width * 3
        if is_same_colour(old[begin:end], new[begin:end]):
            continue
        if not top * height - 1 <= y <= bottom * height + 1:
            return False
        if old[begin:begin + first] != new[begin:begin + first] or \
                old[begin + last:end] != new[begin + last:end]:
            return False
    return True


def places_of(blocks, size):
    """For parted_line(): (left, top, right, bottom, words) of each block, in points."""
    for block in blocks:
        box = block["bbox"]
        yield ((box["x"]) * size["width"] - 1, box["y"] * size["height"] - 2,
               (box["x"] + box["width"]) * size["width"] + 1,
               (box["y"] + box["height"]) * size["height"] + 2, len(text_of(block).split()))


def is_text(block):
    return len(text_of(block).split()) > 15


def in_points(area, size):
    return (area[0] * size["width"], area[1] * size["height"], area[2] * size["width"],
            area[3] * size["height"])


def box_of(block):
    box = block["bbox"]
    return box["x"], box["y"], box["x"] + box["width"], box["y"] + box["height"]


def misplaced(edit, size, before, after):
    """(verdict, detail) of a word that has left its place without need."""
    if edit.word:
        place = in_points(edit.word, size)
        middle = (place[0] + place[2]) / 2, (place[1] + place[3]) / 2
        own = [word for word in before if word.left - 1 <= middle[0] <= word.right + 1 and
               word.top - 1 <= middle[1] <= word.bottom + 1]
        if not own:
            return None
        run = own if edit.keeps_width else run_of_words(before, own[0])
        block = in_points(box_of(edit.block), size)
        if not edit.keeps_width and (is_text(edit.block) or
                                     keeps_its_middle_or_end(before, after, own[0], block)):
            run = run + [word for word in before if is_within(word, block)]
        areas = [(word.left, word.top, word.right, word.bottom) for word in run]
        moved = moved_words(before, after, areas)
    else:
        moved = needless_move(before, after, in_points(box_of(edit.block), size))
    if moved:
        return "moved without need", moved
    if edit.is_cell:
        if torn := torn_row(before, after, in_points(box_of(edit.block), size)):
            return "row torn apart", torn
    if covered := covered_word(before, after):
        return "words on each other", covered
    return None


def judge(edit, layout, size, before, after, pictures):
    """(verdict, detail) of what outside tools see; None when all is well."""
    if lost := changed_words(before, after, text_of(edit.block), edit.text):
        return "words changed", lost
    if fault := misplaced(edit, size, before, after):
        return fault
    if None in pictures:
        return None
    # Words of running text may go on in another line.
    area = edit.area if edit.keeps_width or not is_text(edit.block) else None
    if area and not is_same_outside(*pictures, area):
        return "other pixels changed", ""
    if beyond := ink_outside(*pictures):
        return "ink outside the margins", beyond
    if edit.is_cell:
        return None  # tables that stand side by side have rows of their own
    places = list(places_of(layout["blocks"], size))
    edited = places[layout["blocks"].index(edit.block)]
    if parted := parted_line(before, after, places, edited):
        return "line torn apart", parted
    return None


def try_edit(program, pdf, page, layout, edit, folder):
    """(verdict, detail)"""
    document = program.call("open_pdf", path=str(pdf), opId=edit.name)
    run = {"text": edit.text, "color": None, "fontSize": None, "fontFlags": None,
           "fontFamily": None}
    detail = f"page {page + 1}: {edit.name!r}"
    try:
        answer = program.call("apply_text_edit", documentId=document["id"], page=page, edit={
            "blockId": edit.block["id"], "objectIds": edit.block["objectIds"], "alignment": None,
            "newRuns": [run]})
    except Refused as refusal:
        return "refused", str(refusal)
    changed = folder / "changed.pdf"
    program.call("save_document", documentId=document["id"], outputPath=str(changed))
    before = read_words(pdf, page)
    if not reads_alike(before, text_of(edit.block)):
        return "nothing to edit", "others read another text"
    pictures = draw(pdf, page, folder, "before"), draw(changed, page, folder, "after")
    is_exact = answer["fidelity"] == "exact"
    if not is_exact:
        edit.area = None  # letters of another font reach elsewhere
    fault = judge(edit, layout, document["pageSizes"][page], before, read_words(changed, page),
                  pictures)
    if fault:
        return fault[0], f"{detail}: {fault[1]}"
    if damage(changed) > damage(pdf):
        return "saved copy is damaged", detail
    return "good" if is_exact else "good, in another font", detail


def edit_text(program, pdf, folder):
    document = program.call("open_pdf", path=str(pdf), opId="check")
    for page in range(min(document["pageCount"], MOST_PAGES)):
        layout = program.call("extract_text_layout", documentId=document["id"], page=page,
                              places=True)
        first = word_edit(layout, document["pageSizes"][page], changed_word)
        if first:
            break
    else:
        raise NothingToEdit("no words")
    rare = word_edit(layout, document["pageSizes"][page], with_rare_letter)
    verdicts = []
    size = document["pageSizes"][page]
    for edit in filter(None, (first, rare, *number_edits(layout, size), *paragraph_edits(layout),
                               *cell_edits(layout))):
        verdicts.append(try_edit(program, pdf, page, layout, edit, folder))
        if verdicts[-1][0] not in FINE:
            return verdicts[-1]
    return min(verdicts, key=lambda verdict: verdict[0] != "refused")


def check(pdf):
    with tempfile.TemporaryDirectory() as name:
        program = Program(TIME_LIMIT)
        try:
            verdict, detail = edit_text(program, pdf, Path(name))
        except NothingToEdit as reason:
            verdict, detail = "nothing to edit", str(reason)
        except Refused as refusal:
            verdict, detail = "refused", str(refusal)
        except subprocess.TimeoutExpired:
            verdict, detail = "nothing to edit", "others take too long"
        except (OSError, ValueError):  # the program has gone
            verdict, detail = "no answer", ""
        return program.end() or verdict, detail


if __name__ == "__main__":
    check_every_pdf(__doc__, check, FINE)
