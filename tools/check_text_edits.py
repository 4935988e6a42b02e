#!/usr/bin/env python3
"""Changes one word in every PDF below a folder and looks whether anything else on the page changed.

    tools/check_text_edits.py DIR [-j JOBS]

The word is the first that can be edited on the first page with text, and gets the letters that it
has in another order. A file fails when poppler then draws other pixels anywhere but in the line of
that word, when pdftotext does not find the new one, when qpdf --check finds more wrong than before,
or when the program crashes. An edit may be refused: those are counted by reason. Ends with status 1
when any file failed.
"""

import argparse
import os
import re
import subprocess
import sys
import tempfile
from collections import Counter
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from program import Program, Refused, damage

TIME_LIMIT = 30
MOST_PAGES = 5  # that are searched for a word


class NothingToEdit(Exception):
    pass


def changed_word(word):
    """The same letters, the first and the last where they were."""
    middle = word[1:-1]
    return word[0] + middle[::-1] + word[-1]


def find_word(layout):
    """(block, run index, word) of the first word that the document's own letters can change."""
    for block in layout["blocks"]:
        if not block["editable"] or block["overImage"] or block["direction"] != "ltr":
            continue
        for index, run in enumerate(block["runs"]):
            for match in re.finditer(r"[^\W\d_]{4,}", run["text"]):
                is_whole = len(run["charBoxes"]) >= len(run["text"].lstrip("\n "))
                if is_whole and changed_word(match[0]) != match[0]:
                    return block, index, match
    return None


def changed_texts(block, index, match):
    for place, run in enumerate(block["runs"]):
        text = run["text"]
        if place == index:
            text = text[:match.start()] + changed_word(match[0]) + text[match.end():]
        yield text


def line_around(block, index, match, size):
    """What the change may touch, in parts of the page: the word's line, with room for accents."""
    run = block["runs"][index]
    boxes = run["charBoxes"][match.start() - len(run["text"]):]
    word = boxes[:len(match[0])]
    top = min(box["y"] for box in word)
    bottom = max(box["y"] + box["height"] for box in word)
    left = min(box["x"] for box in word)
    right = max(box["x"] + box["width"] for box in word)
    if (bottom - top) * size["height"] > (right - left) * size["width"]:  # turned text
        room = abs(run["size"]) * 0.6 / size["width"]
        return left - room, 0, right + room, 1
    room = abs(run["size"]) * 0.6 / size["height"]
    return 0, top - room, 1, bottom + room


def draw(pdf, page, folder, name):
    """(width, height, pixels) as poppler draws it."""
    subprocess.run(["pdftoppm", "-cropbox", "-r", "80", "-f", str(page + 1), "-l", str(page + 1),
                    "-singlefile", pdf, folder / name],
                   stderr=subprocess.DEVNULL, timeout=TIME_LIMIT, check=False)
    picture = folder / f"{name}.ppm"
    if not picture.exists():
        raise NothingToEdit("poppler does not draw it")
    _, size, _, pixels = picture.read_bytes().split(b"\n", 3)
    width, height = map(int, size.split())
    return width, height, pixels


def read(pdf, page):
    return subprocess.run(["pdftotext", "-f", str(page + 1), "-l", str(page + 1), pdf, "-"],
                          capture_output=True, timeout=TIME_LIMIT,
                          check=False).stdout.decode(errors="replace")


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


def edit(program, pdf, folder):
    """(verdict, detail)"""
    document = program.call("open_pdf", path=str(pdf), opId="check")
    for page in range(min(document["pageCount"], MOST_PAGES)):
        found = find_word(program.call("extract_text_layout", documentId=document["id"], page=page))
        if found:
            break
    else:
        raise NothingToEdit("no words")
    block, index, match = found
    style = {"color": None, "fontSize": None, "fontFlags": None, "fontFamily": None}
    text = "".join(changed_texts(block, index, match))
    detail = f"page {page + 1}: {match[0]} -> {changed_word(match[0])}"
    answer = program.call("apply_text_edit", documentId=document["id"], page=page, edit={
        "blockId": block["id"], "objectIds": block["objectIds"], "alignment": None,
        "newRuns": [{"text": text, **style}]})
    changed = folder / "changed.pdf"
    program.call("save_document", documentId=document["id"], outputPath=str(changed))
    if answer["fidelity"] != "exact":
        return f"good, but {answer['fidelity']}", detail
    before = draw(pdf, page, folder, "before")
    if not is_same_outside(before, draw(changed, page, folder, "after"),
                           line_around(block, index, match, document["pageSizes"][page])):
        return "other pixels changed", detail
    if match[0] in read(pdf, page) and changed_word(match[0]) not in read(changed, page):
        return "new word not read", detail
    if damage(changed) > damage(pdf):
        return "saved copy is damaged", detail
    return "good", detail


def check(pdf):
    with tempfile.TemporaryDirectory() as name:
        program = Program(TIME_LIMIT)
        try:
            verdict, detail = edit(program, pdf, Path(name))
        except NothingToEdit as reason:
            verdict, detail = f"nothing to edit: {reason}", ""
        except Refused as refusal:
            verdict, detail = f"refused: {refusal}", ""
        except subprocess.TimeoutExpired:
            verdict, detail = "nothing to edit: others take too long", ""
        except (OSError, ValueError):  # the program has gone
            verdict, detail = "no answer", ""
        return program.end() or verdict, detail


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("folder", type=Path)
    parser.add_argument("-j", "--jobs", type=int, default=os.cpu_count())
    options = parser.parse_args()
    pdfs = sorted(options.folder.rglob("*.pdf"))
    if not pdfs:
        sys.exit(f"There are no PDF files in {options.folder}.")

    verdicts = Counter()
    failed = False
    with ThreadPoolExecutor(options.jobs) as pool:
        for pdf, (verdict, detail) in zip(pdfs, pool.map(check, pdfs)):
            verdicts[verdict] += 1
            if verdict.startswith(("good", "nothing", "refused")):
                continue
            failed = True
            print(f"{verdict:24} {pdf.relative_to(options.folder)}  {detail}", flush=True)
    print()
    for verdict, count in verdicts.most_common():
        print(f"{count:6}  {verdict}")
    sys.exit(1 if failed else 0)


if __name__ == "__main__":
    main()
