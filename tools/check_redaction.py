#!/usr/bin/env python3
"""Blacks out words on the first page of every PDF below a folder and lets others look for them.

    tools/check_redaction.py DIR [-j JOBS] [-w WORDS]

A file fails when the program crashes or takes over 20 seconds, when poppler or mupdf still reads a
word under its mark, when poppler draws anything else differently, or when qpdf --check finds more
wrong with the copy than with the original. Refusals are counted by their reasons: they are right
where something can't be taken away alone. Ends with status 1 when any file failed.
"""

import argparse
import os
import random
import re
import subprocess
import sys
import tempfile
from collections import Counter
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from program import Program, Refused, damage

TIME_LIMIT = 20
DPI = 72
WORD = re.compile(r'<word xMin="([-\d.]+)" yMin="([-\d.]+)" xMax="([-\d.]+)" yMax="([-\d.]+)">'
                  r"(.*)</word>")


def output(*command):
    try:
        return subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL,
                              timeout=TIME_LIMIT, check=False).stdout
    except subprocess.TimeoutExpired:
        return b""


def read_words(pdf):
    """The page's size and its words with their boxes, from the top left, as poppler reads them."""
    text = output("pdftotext", "-cropbox", "-bbox", "-l", "1", pdf, "-").decode(errors="replace")
    size = re.search(r'<page width="([\d.]+)" height="([\d.]+)"', text)
    words = [(tuple(map(float, found[:4])), found[4]) for found in WORD.findall(text)]
    return (float(size[1]), float(size[2])) if size else None, words


def picture(pdf, boxes):
    """The first page in grey, with the boxes blackened: (width, rows)."""
    data = output("pdftoppm", "-cropbox", "-gray", "-r", str(DPI), "-l", "1", "-singlefile", pdf)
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


def choose_words(words, size, count, pdf):
    """The boxes of some words."""
    chance = random.Random(pdf.name)
    good = [box for box, text in words if len(text) >= 3 and 0 <= box[0] < box[2] <= size[0]
            and 0 <= box[1] < box[3] <= size[1] and box[3] - box[1] < 60]
    return chance.sample(good, min(count, len(good)))


def middle(box):
    """As high as small letters: the lines above and below are not hit."""
    left, top, right, bottom = box
    height = bottom - top
    return left, top + 0.3 * height, right, bottom - 0.3 * height


def is_under(box, marks):
    x, y = (box[0] + box[2]) / 2, (box[1] + box[3]) / 2
    return any(left < x < right and top < y < bottom for left, top, right, bottom in marks)


def judge(pdf, copy, words):
    """What is wrong with the copy without these words; None when nothing is."""
    if damage(copy) > damage(pdf):
        return "copy is damaged", ""
    marks = [middle(word) for word in words]
    left = [text for box, text in read_words(copy)[1]
            if is_under(box, marks) and any(map(str.isalnum, text))]
    if left:
        return "words are left", " ".join(left)
    changes = count_changes(picture(pdf, words), picture(copy, words))
    if changes < 0 or changes > 3:
        return "looks different", f"{changes} pixels"
    return None


def check(pdf, count):
    """(verdict, detail) for one file."""
    size, all_words = read_words(pdf)
    words = choose_words(all_words, size, count, pdf) if size else []
    if not words:
        return "no words", ""
    areas = [{"page": 0, "rect": {"x": left / size[0], "y": top / size[1],
                                  "width": (right - left) / size[0],
                                  "height": (bottom - top) / size[1]}}
             for left, top, right, bottom in map(middle, words)]
    with tempfile.TemporaryDirectory() as name:
        copy = Path(name) / "redacted.pdf"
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
        if verdict:
            return verdict, detail
        return judge(pdf, copy, words) or ("good", "")


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("folder", type=Path)
    parser.add_argument("-j", "--jobs", type=int, default=os.cpu_count())
    parser.add_argument("-w", "--words", type=int, default=3)
    options = parser.parse_args()
    pdfs = sorted(options.folder.rglob("*.pdf"))
    if not pdfs:
        sys.exit(f"There are no PDF files in {options.folder}.")

    verdicts, refusals = Counter(), Counter()
    with ThreadPoolExecutor(options.jobs) as pool:
        results = pool.map(lambda pdf: check(pdf, options.words), pdfs)
        for pdf, (verdict, detail) in zip(pdfs, results):
            verdicts[verdict] += 1
            if verdict == "refused":
                refusals[detail] += 1
            elif verdict not in ("good", "no words"):
                print(f"{verdict:24} {pdf.relative_to(options.folder)}  {detail}", flush=True)
    print()
    for verdict, number in verdicts.most_common():
        print(f"{number:6}  {verdict}")
    for reason, number in refusals.most_common():
        print(f"{number:12}  {reason}")
    sys.exit(0 if set(verdicts) <= {"good", "refused", "no words"} else 1)


if __name__ == "__main__":
    main()
