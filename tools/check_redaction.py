#!/usr/bin/env python3
"""Blacks out ten words, then a whole page, in every PDF below a folder and lets others look.

    tools/check_redaction.py DIR [-j JOBS]

Of each document a turned page is taken if it has one, else the one with most letters among the
first. A file fails when the program crashes or takes over 20 seconds; when mupdf still finds a
letter under a mark; when it misses one that no mark touches, finds it elsewhere, or finds one that
was not there; when poppler draws anything else differently; and when the copy still holds something
of what was blacked out, wherever qpdf finds it: a stream that only the marked page had, a string or
data that spells a word that stood there alone, or the steps from letter to letter. Refusals are
counted by their reasons: they are right where something can't be taken away alone. Ends with status
1 when any file failed.
"""

import random
import re
import subprocess
import tempfile
from collections import Counter
from pathlib import Path

from every_pdf import check_every_pdf
from page_letters import compare, read_letters, stands_there, touches, words_of
from pdf_contents import Contents
from program import Program, Refused, damage

TIME_LIMIT = 20
# Letters stand on fractions of pixels: one at the edge of a fraction may go to the next, but hardly
# in both.
RESOLUTIONS = (72, 97.3)
WORDS = 10
PAGES = 10  # among which a turned one is looked for
FULL_PAGES = 3  # among which the one with most letters is
FINE = ["unreadable", "no words", "good", "viewers disagree", "refused"]
MOST_STEPS = 3  # in a row between two letters; a word without its letters leaves more
MOST_EDGES = 8  # of boxes beside each other
LEAST_ROWS = 3  # of pixels that the smallest letters have
PDF_WORDS = {"Identity", "Adobe", "copyright"}  # that documents have in fonts and colour profiles
WHOLE = {"x": 0, "y": 0, "width": 1, "height": 1}


def output(*command):
    try:
        return subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL,
                              timeout=TIME_LIMIT, check=False).stdout
    except subprocess.TimeoutExpired:
        return b""


def choose_page(pdf):
    """The number of a page, from 1."""
    turns = re.findall(r"Page +(\d+) rot: +(\d+)",
                       output("pdfinfo", "-l", str(PAGES), pdf).decode(errors="replace"))
    turned = [int(page) for page, rotation in turns if rotation != "0"]
    if turned:
        return turned[0]
    counts = [len(output("pdftotext", "-f", str(page), "-l", str(page), pdf, "-"))
              for page in range(1, min(FULL_PAGES, len(turns)) + 1)]
    return counts.index(max(counts)) + 1 if counts else 1


def picture(pdf, boxes, page=1, dpi=RESOLUTIONS[0]):
    """The page in grey, with the boxes blackened: (width, rows)."""
    data = output("pdftoppm", "-cropbox", "-gray", "-r", str(dpi), "-f", str(page), "-l", str(page),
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
    """Whether there is more than white paper with black boxes, as pictures leave them. The edge of
    a crooked one can have many steps in a row or two."""
    steps = [sum(abs(a - b) > 48 for a, b in zip(row, row[1:])) for row in (drawn or (0, []))[1]]
    return sum(count > MOST_EDGES for count in steps) >= LEAST_ROWS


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
                and text not in PDF_WORDS
                and whole_text.count(text.lower()) == 1}
    good.sort(key=lambda word: word[1] not in is_alone)
    return good[:WORDS], [text for _, text in good[:WORDS] if text in is_alone]


def black_out(pdf, copy, areas):
    """None, or a verdict and its detail when there is no copy."""
    program = Program(TIME_LIMIT)
    verdict, detail = None, ""
    try:
        document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
        try:
            program.call("apply_redactions", documentId=document, redactions=areas)
        except Refused as refusal:
            if "attached to this document" not in str(refusal):
                raise
            # People remove the file, then.
            program.call("remove_hidden", documentId=document, categories=["fileAttachments"])
            program.call("apply_redactions", documentId=document, redactions=areas)
        program.call("save_document", documentId=document, outputPath=str(copy))
    except Refused as refusal:
        verdict, detail = "refused", str(refusal)
    except (OSError, ValueError):  # the program has gone
        verdict = "no answer"
    verdict = program.end() or verdict
    return (verdict, detail) if verdict else None


def as_opened(pdf, copy):
    """The path of a copy that differs by its title alone: the program draws fields that have no
    drawing, or an old one, as soon as it opens a file."""
    opened = copy.with_name("opened.pdf")
    program = Program(TIME_LIMIT)
    try:
        document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
        program.call("save_document", documentId=document, outputPath=str(opened),
                     meta={"title": "opened"})
    except (Refused, OSError, ValueError):
        return pdf
    finally:
        program.end()
    return opened


def shows_elsewhere(pdf, page, size, words):
    """Whether the program draws a word in another place than mupdf: where a document lacks fonts or
    widths, each helps itself."""
    program = Program(TIME_LIMIT)
    try:
        document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
        for (left, top, right, bottom), text in words:
            found = program.call("redact_search", documentId=document,
                                 spec={"query": {"kind": "phrase", "value": text}})["hits"]
            places = [hit["rect"] for hit in found if hit["page"] == page - 1]
            edges = [(place["x"] * size[0], (place["x"] + place["width"]) * size[0])
                     for place in places
                     if top < (place["y"] + place["height"] / 2) * size[1] < bottom]
            if edges and all(max(abs(one - left), abs(other - right)) > 3 for one, other in edges):
                return True
        return False
    except (Refused, OSError, ValueError):
        return False
    finally:
        program.end()


def reads_the_same(pdf, copy, page, marked):
    """Whether poppler reads all letters that stand beside the marks: what signs and icons read as
    without a text of their own depends on the viewer."""
    def letters_of(file):
        text = output("pdftotext", "-f", str(page), "-l", str(page), file, "-")
        return Counter(filter(str.isalnum, text.decode(errors="replace")))
    return not letters_of(pdf) - letters_of(copy) - Counter("".join(one.text for one in marked))


def without_box(copy, page):
    """The path of another copy, in which the black boxes on the page are lifted."""
    lifted = copy.with_name("lifted.pdf")
    with Contents(copy) as contents:
        contents.without_last_content(page - 1, copy, lifted)
    return lifted


def has_ink_below(copy, page, marks):
    """Whether anything is to be seen in the middle of a mark once the black boxes are lifted."""
    rows = (picture(without_box(copy, page), [], page) or (0, []))[1]
    for left, top, right, bottom in marks:
        across, up = (right - left) / 5, (bottom - top) / 5
        shades = [shade for row in rows[round(top + up):round(bottom - up) + 1]
                  for shade in row[round(left + across):round(right - across) + 1]]
        if shades and max(shades) - min(shades) > 48:
            return True
    return False


def check_words(pdf, copy, page, before):
    """(verdict, detail) for some words of the page."""
    size, letters = read_letters(pdf, page, TIME_LIMIT) or (None, [])
    words, alone = choose_words(words_of(letters), size, pdf) if size else ([], [])
    if not words:
        return "no words", ""
    marks = [box for box, _ in words]
    areas = [{"page": page - 1, "rect": {"x": left / size[0], "y": top / size[1],
                                         "width": (right - left) / size[0],
                                         "height": (bottom - top) / size[1]}}
             for left, top, right, bottom in marks]
    failure = black_out(pdf, copy, areas)
    if failure and "crosses the edge" in failure[1]:  # of a link or field: people delete it
        original, pdf = pdf, copy.with_name("cleared.pdf")
        before.without_annotations(page - 1, original, pdf)
        letters = (read_letters(pdf, page, TIME_LIMIT) or (None, []))[1]
        failure = black_out(pdf, copy, areas)
    if failure:
        return failure
    after_letters = (read_letters(copy, page, TIME_LIMIT) or (None, []))[1]
    left, lost, new = compare(letters, after_letters, marks)
    if lost or new:
        letters = (read_letters(as_opened(pdf, copy), page, TIME_LIMIT) or (None, letters))[1]
        left, lost, new = compare(letters, after_letters, marks)
    new = [one for one in new if not stands_there(one, letters)]
    around = [word for word in words_of(letters)
              if any(touches(one.box, [word[0]]) for one in lost[-3:])]
    if (left or lost or new) and shows_elsewhere(pdf, page, size, words + around):
        return "viewers disagree", ""
    if left and not has_ink_below(copy, page, marks):
        return "viewers disagree", ""  # about how wide letters are
    if left:
        return "letters are left", "".join(letter.text for letter in left)[:60]
    # What nobody could read may be readable now, or a blank; the picture tells whether it is there.
    lost = [one for one in lost if one.text != "\ufffd"]
    moved = [one for one in lost if not stands_there(one, after_letters)]
    # Where a font has no drawing for a letter, mupdf may read it only beside others.
    marked = [one for one in letters if touches(one.box, marks)]
    if lost and not (moved and new) and reads_the_same(pdf, copy, page, marked):
        return "viewers disagree", ""
    if lost:
        return "letters are lost", f"{len(lost)}: " + "".join(one.text for one in lost)[:60]
    if new:
        return "letters have come", f"{len(new)}: " + "".join(one.text for one in new)[:60]
    with Contents(copy) as after:
        for word in alone:
            if places := after.places_of(word):
                return "a word is hidden", f"{word} in objects {places[:5]}"
        steps = after.longest_walk(known=before.digests())
        if steps > max(MOST_STEPS, before.longest_walk()):
            return "steps between letters", str(steps)
    # Letters that reach into a mark may have gone with it.
    changed = marks + [letter.box for letter in letters if touches(letter.box, marks)]
    changes = 0
    for shown, dpi in [(pdf, dpi) for dpi in RESOLUTIONS] + [(None, RESOLUTIONS[0])]:
        shown = shown or as_opened(pdf, copy)
        drawn = picture(shown, [], page, dpi)
        scale = drawn[0] / size[0] if drawn else 1
        boxes = [tuple(edge * scale for edge in box) for box in changed]
        changes = count_stray_changes(picture(shown, boxes, page, dpi),
                                      picture(copy, boxes, page, dpi), boxes)
        if changes in range(4):
            break
    if changes in range(4):
        return "good", ""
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
        left = [number for number in left
                if not after.is_drawn(number) and not after.is_plain(number)]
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
    page = choose_page(pdf)
    try:
        before = Contents(pdf)
    except (OSError, ValueError, subprocess.TimeoutExpired):
        return "unreadable", ""  # or with a password
    with before, tempfile.TemporaryDirectory() as name:
        if page > len(before.pages):
            return "unreadable", ""
        copy = Path(name) / "redacted.pdf"
        if before.has_marks():
            marked, pdf = pdf, Path(name) / "unmarked.pdf"
            before.without_annotations(page - 1, marked, pdf)
        verdicts = [check_words(pdf, copy, page, before),
                    check_page(pdf, copy, page, before)]
    return max(verdicts, key=lambda found: FINE.index(found[0]) if found[0] in FINE else len(FINE))


if __name__ == "__main__":
    check_every_pdf(__doc__, check, set(FINE))
