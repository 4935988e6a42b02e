#!/usr/bin/env python3
"""Blacks out words, then a whole page, in every PDF below a folder and lets others look for them.

    tools/check_redaction.py DIR [-j JOBS]

Of each document a turned page is taken if it has one, else the first. A file fails when the program
crashes or takes over 20 seconds; when poppler still reads a word under its mark, or draws anything
else differently; when qpdf --check finds more wrong with the copy than with the original; and when
the copy still holds something of what was blacked out, wherever qpdf finds it: a stream that only
the marked page had, a string or data that spells a word that stood there alone, or the steps from
letter to letter. Refusals are counted by their reasons: they are right where something can't be
taken away alone. Ends with status 1 when any file failed.
"""

import random
import re
import subprocess
import tempfile
from pathlib import Path

from every_pdf import check_every_pdf
from pdf_contents import Contents
from program import Program, Refused, damage

TIME_LIMIT = 20
DPI = 72
WORDS = 3
PAGES = 10  # among which a turned one is looked for
# Nobody knows which codes are which letters in some fonts: there all of a text goes.
FINE = ["unreadable", "no words", "good", "viewers disagree", "takes words along", "refused"]
MOST_STEPS = 3  # in a row between two letters; a word without its letters leaves more
MOST_EDGES = 8  # of boxes beside each other
WHOLE = {"x": 0, "y": 0, "width": 1, "height": 1}
WORD = re.compile(r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)">'
                  r"(.*)</word>")


def output(*command):
    try:
        return subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL,
                              timeout=TIME_LIMIT, check=False).stdout
    except subprocess.TimeoutExpired:
        return b""


def choose_page(pdf):
    """The number of a page, from 1, and whether it lies on its side."""
    turns = re.findall(r"Page +(\d+) rot: +(\d+)",
                       output("pdfinfo", "-l", str(PAGES), pdf).decode(errors="replace"))
    turned = [(int(page), rotation in ("90", "270")) for page, rotation in turns if rotation != "0"]
    return turned[0] if turned else (1, False)


def read_words(pdf, page, lies_on_side):
    """The page's size and its words with their boxes, from the top left, as poppler reads them."""
    text = output("pdftotext", "-cropbox", "-bbox", "-f", str(page), "-l", str(page), pdf,
                  "-").decode(errors="replace")
    size = re.search(r'<page width="([\d.]+)" height="([\d.]+)"', text)
    words = [(tuple(map(float, found[:4])), found[4]) for found in WORD.findall(text)]
    if not size:
        return None, words
    width, height = float(size[1]), float(size[2])  # of the paper before it is turned
    return (height, width) if lies_on_side else (width, height), words


def picture(pdf, boxes, page=1):
    """The page in grey, with the boxes blackened: (width, rows)."""
    data = output("pdftoppm", "-cropbox", "-gray", "-r", str(DPI), "-f", str(page), "-l", str(page),
                  "-singlefile", pdf)
    header = re.match(rb"P5\s+(\d+)\s+(\d+)\s+255\s", data)
    if not header:
        return None
    width, height = int(header[1]), int(header[2])
    rows = [bytearray(data[header.end() + y * width:header.end() + (y + 1) * width])
            for y in range(height)]
    for left, top, right, bottom in boxes:
        begin, end = max(0, int(left) - 2), min(width, int(right) + 3)
        for y in range(max(0, int(top) - 2), min(height, int(bottom) + 3)):
            rows[y][begin:end] = bytes(max(0, end - begin))
    return width, rows


def count_changes(before, after):
    """Pixels that are visibly darker or lighter."""
    if before is None or after is None or before[0] != after[0]:
        return 0 if before is after else -1
    return sum(abs(a - b) > 48 for old, new in zip(before[1], after[1]) if old != new
               for a, b in zip(old, new))


def has_drawing(drawn):
    """Whether there is more than white paper with black boxes, as pictures leave them."""
    steps = (sum(abs(a - b) > 48 for a, b in zip(row, row[1:])) for row in (drawn or (0, []))[1])
    return max(steps, default=0) > MOST_EDGES


def is_smoothing(value, rows, x, y):
    """Whether the pixel may have moved by a part of one, as letters do that are placed anew."""
    near = [one for row in rows[max(0, y - 1):y + 2] for one in row[max(0, x - 1):x + 2]]
    return min(near) - 48 <= value <= max(near) + 48


def count_stray_changes(before, after, boxes):
    """The same, but for whole letters and shapes that reach into one of the boxes."""
    if count_changes(before, after) <= 0:
        return count_changes(before, after)
    changed = {(x, y) for y, (old, new) in enumerate(zip(before[1], after[1])) if old != new
               for x, (a, b) in enumerate(zip(old, new))
               if abs(a - b) > 48}
    waiting = [(x, y) for x, y in changed for left, top, right, bottom in boxes
               if left - 4 <= x <= right + 4 and top - 4 <= y <= bottom + 4]
    while waiting:
        x, y = waiting.pop()
        near = {(x + dx, y + dy) for dx in (-1, 0, 1) for dy in (-1, 0, 1)} & changed
        changed -= near
        waiting += near
    return sum(not is_smoothing(before[1][y][x], after[1], x, y) for x, y in changed)


def choose_words(words, size, pdf):
    """Some words with their boxes, if possible such as stand nowhere else in the document."""
    chance = random.Random(pdf.name)
    good = [(box, text) for box, text in words if len(text) >= 3 and 0 <= box[0] < box[2] <= size[0]
            and 0 <= box[1] < box[3] <= size[1] and 3 < box[3] - box[1] < 60]
    chance.shuffle(good)
    whole_text = output("pdftotext", pdf, "-").decode(errors="replace").lower()
    is_alone = {text for _, text in good if len(text) > 4 and text.isalnum()
                and whole_text.count(text.lower()) == 1}
    good.sort(key=lambda word: word[1] not in is_alone)
    return good[:WORDS], [text for _, text in good[:WORDS] if text in is_alone]


def middle(box):
    """As high as small letters: the lines above and below are not hit."""
    left, top, right, bottom = box
    height = bottom - top
    return left, top + 0.3 * height, right, bottom - 0.3 * height


def touches(box, marks):
    return any(box[0] < right and left < box[2] and box[1] < bottom and top < box[3]
               for left, top, right, bottom in marks)


def is_under(box, marks, drawn):
    """Whether there is ink of the word under a mark: a comma can lie below, whatever its box."""
    x, y = (box[0] + box[2]) / 2, (box[1] + box[3]) / 2
    return any(left < x < right and top < y < bottom
               and any(min(row[int(box[0]):int(box[2]) + 1], default=255) < 128
                       for row in drawn[1][int(top) + 1:int(bottom)])
               for left, top, right, bottom in marks)


def black_out(pdf, copy, areas):
    """None, or a verdict and its detail when there is no copy."""
    program = Program(TIME_LIMIT)
    verdict, detail = None, ""
    try:
        document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
        program.call("apply_redactions", documentId=document, redactions=areas)
        program.call("save_document", documentId=document, outputPath=str(copy))
    except Refused as refusal:
        verdict, detail = "refused", str(refusal)
    except (OSError, ValueError):  # the program has gone
        verdict = "no answer"
    verdict = program.end() or verdict
    return (verdict, detail) if verdict else None


def without_box(copy, page):
    """The path of another copy, in which the black boxes on the page are lifted."""
    lifted = copy.with_name("lifted.pdf")
    with Contents(copy) as contents:
        contents.without_last_content(page - 1, copy, lifted)
    return lifted


def check_words(pdf, copy, page, lies_on_side, before):
    """(verdict, detail) for some words of the page."""
    size, all_words = read_words(pdf, page, lies_on_side)
    words, alone = choose_words(all_words, size, pdf) if size else ([], [])
    if not words:
        return "no words", ""
    marks = [middle(box) for box, _ in words]
    areas = [{"page": page - 1, "rect": {"x": left / size[0], "y": top / size[1],
                                         "width": (right - left) / size[0],
                                         "height": (bottom - top) / size[1]}}
             for left, top, right, bottom in marks]
    failure = black_out(pdf, copy, areas)
    if failure and "crosses the edge" in failure[1]:  # of a link or field: people delete it
        original, pdf = pdf, copy.with_name("cleared.pdf")
        before.without_annotations(page - 1, original, pdf)
        failure = black_out(pdf, copy, areas)
    if failure:
        return failure
    drawn = picture(without_box(copy, page), [], page)
    words_after = read_words(copy, page, lies_on_side)[1]
    left = [text for box, text in words_after
            if any(map(str.isalnum, text)) and is_under(box, marks, drawn)]
    if left:
        return "words are left", " ".join(left)
    with Contents(copy) as after:
        for word in alone:
            if places := after.places_of(word):
                return "a word is hidden", f"{word} in objects {places[:5]}"
        steps = after.longest_walk(known=before.digests())
        if steps > max(MOST_STEPS, before.longest_walk()):
            return "steps between letters", str(steps)

    def count(changed):
        return count_stray_changes(picture(pdf, changed, page), picture(copy, changed, page),
                                   changed)

    # Slanting words share room with others, whose letters go as well.
    touched = [box for box, _ in all_words if touches(box, marks)]
    if (changes := count(touched)) in range(4):
        return "good", ""
    places = {(text, round(box[0]), round(box[1])) for box, text in words_after}
    gone = [box for box, text in all_words if (text, round(box[0]), round(box[1])) not in places]
    if count(touched + gone) in range(4):
        return "takes words along", ""
    if before.has_paths_in_texts(page - 1):
        return "viewers disagree", ""
    return "looks different", f"{changes} pixels"


def check_page(pdf, copy, page, before):
    """(verdict, detail) for the whole page."""
    if failure := black_out(pdf, copy, [{"page": page - 1, "rect": WHOLE}]):
        return failure
    with Contents(copy) as after:
        kept = after.digests()
        left = [kept[one] for one in before.streams_of_page_alone(page - 1) if one in kept]
        # What is still drawn shows below the box, or lies beside the page.
        left = [number for number in left if not after.is_drawn(number)]
    if left:
        return "the page is hidden", f"in objects {sorted(left)[:5]}"
    # Some damaged pages stay white in poppler, whatever is on them.
    rows = (picture(copy, [], page) or (0, []))[1] if has_drawing(picture(pdf, [], page)) else []
    if any(max(row[2:-2], default=0) > 48 for row in rows[2:-2]):
        return "the page shows", ""
    if has_drawing(picture(without_box(copy, page), [], page)):
        return "the page is below the box", ""
    return "good", ""


def check(pdf):
    """(verdict, detail) for one file: the worst."""
    page, lies_on_side = choose_page(pdf)
    try:
        before = Contents(pdf)
    except (OSError, ValueError, subprocess.TimeoutExpired):
        return "unreadable", ""  # or with a password
    with before, tempfile.TemporaryDirectory() as name:
        if page > len(before.pages):
            return "unreadable", ""
        copy = Path(name) / "redacted.pdf"
        verdicts = [check_words(pdf, copy, page, lies_on_side, before),
                    check_page(pdf, copy, page, before)]
    return max(verdicts, key=lambda found: FINE.index(found[0]) if found[0] in FINE else len(FINE))


if __name__ == "__main__":
    check_every_pdf(__doc__, check, set(FINE))
