#!/usr/bin/env python3
"""Makes texts longer by a line or two and looks whether their pages still hold together.

    tools/check_longer_texts.py [DIR] [-j JOBS] [--keep FOLDER]

Without a folder it does so on small papers of its own, written as many programs write them. Of the
PDFs below a folder it takes the first page and one of its texts. Prints each paper that went wrong
and how many ended how. Ends with status 1 when a page was torn, or when one of its own papers was
refused that has room. Signed and locked papers are counted apart.
"""

import argparse
import os
import re
import sys
import tempfile
from collections import Counter
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from edit_papers import LONGER, papers
from program import Program, Refused
from whole_page import Look, broken_page, changed_words

TIME_LIMIT = 90
PROTECTED = re.compile("digitally signed|The owner of this PDF")


def text_of(block):
    return "".join(run["text"] for run in block["runs"])


def place_of(block, size):
    box = block["bbox"]
    left, top = box["x"] * size["width"], box["y"] * size["height"]
    return (left - 1, top - 1, left + box["width"] * size["width"] + 1,
            top + box["height"] * size["height"] + 1)


def runs_up(block, size):
    left, top, right, bottom = place_of(block, size)
    return bottom - top > (right - left) * (text_of(block).count("\n") + 1)


def is_running(block):
    return block["kind"] in ("running", "item")


def is_line_number(block):
    return block["kind"] == "mark"


def find_text(blocks, words, size):
    """(block, place in its text); of any paper a text in the middle that is worth a line."""
    if words:
        for block in blocks:
            place = text_of(block).find(words)
            if place >= 0:
                return block, place + len(words)
        return None, 0
    texts = [block for block in blocks if block["direction"] == "ltr" and block["editable"]
             and not block["overImage"] and block["kind"] not in ("header", "footer", "mark")
             and not runs_up(block, size) and re.search(r"[^\W\d_]{4}", text_of(block))]
    if not texts:
        return None, 0
    block = texts[len(texts) // 2]
    return block, len(text_of(block).rstrip())


def write(program, document, block, text, changed):
    run = {"text": text, "color": None, "fontSize": None, "fontFlags": None, "fontFamily": None}
    program.call("apply_text_edit", documentId=document["id"], page=0, edit={
        "blockId": block["id"], "objectIds": block["objectIds"], "alignment": None,
        "newRuns": [run]})
    program.call("save_document", documentId=document["id"], outputPath=str(changed))
    return Look(changed, 0)


def make_longer(program, pdf, words, more, changed):
    """(verdict, detail)"""
    document = program.call("open_pdf", path=str(pdf), opId="check")
    if not document["pageCount"]:
        return "nothing to edit", ""
    size = document["pageSizes"][0]
    blocks = program.call("extract_text_layout", documentId=document["id"], page=0,
                          places=True, fonts=False)["blocks"]
    block, place = find_text(blocks, words, size)
    if not block:
        return "nothing to edit", ""
    old = text_of(block)
    if not words:  # a line more, nearly as long as the others: letters differ in width
        longest = 9 * max(map(len, old.split("\n"))) // 10
        more = "\n" + more[:max(min(longest, len(more)), 6)].strip()
    new = old[:place] + more + old[place:]
    detail = repr(old[max(place - 30, 0):place])
    try:
        # The paper may have left it to its viewers to draw its fields; a written one does not.
        before = (Look(pdf, 0) if all(other["editable"] for other in blocks) else
                  write(program, document, block, old, changed))
        after = write(program, document, block, new, changed)
    except Refused as refusal:
        verdict = "protected" if PROTECTED.search(str(refusal)) else "refused"
        return verdict, f"{detail}: {str(refusal).partition(': ')[2]}"
    places = {kind: [place_of(other, size) for other in blocks if kind(other) and other != block]
              for kind in (is_running, is_line_number)}
    fault = (changed_words(before.words, after.words, old, new) or
             broken_page(before, after, [place_of(block, size), *places[is_line_number]],
                         places[is_running], size["height"]))
    return ("torn", f"{detail}: {fault}") if fault else ("right", detail)


def check(pdf, words, more, changed):
    program = Program(TIME_LIMIT)
    try:
        verdict, detail = make_longer(program, pdf, words, more, changed)
    except Refused as refusal:
        verdict, detail = "nothing to edit", str(refusal)
    except (OSError, ValueError):  # the program has gone
        verdict, detail = "no answer", ""
    return program.end() or verdict, detail


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("folder", type=Path, nargs="?")
    parser.add_argument("-j", "--jobs", type=int, default=os.cpu_count())
    parser.add_argument("--keep", type=Path, help="where the changed papers stay")
    options = parser.parse_args()
    with tempfile.TemporaryDirectory() as name:
        folder = options.keep or Path(name)
        folder.mkdir(exist_ok=True)
        tasks, may_be_refused = [], set()
        if options.folder:
            for i, pdf in enumerate(sorted(options.folder.rglob("*.pdf"))):
                tasks.append((pdf, None, LONGER, folder / f"{i:04}-{pdf.name}"))
        for paper in () if options.folder else papers():
            pdf = folder / f"{paper.name}.pdf"
            paper.write(pdf)
            tasks.append((pdf, paper.text, paper.more, pdf.with_suffix(".changed.pdf")))
            if paper.may_be_refused:
                may_be_refused.add(pdf)
        verdicts, fails = Counter(), 0
        with ThreadPoolExecutor(options.jobs) as pool:
            for task, (verdict, detail) in zip(tasks, pool.map(lambda task: check(*task), tasks)):
                verdicts[verdict] += 1
                is_fine = verdict in ("right", "nothing to edit", "protected") or (
                    verdict == "refused" and (options.folder or task[0] in may_be_refused))
                fails += not is_fine
                if verdict not in ("right", "nothing to edit", "protected"):
                    print(f"{verdict:10} {task[0].stem}  {detail}", flush=True)
        print()
        for verdict, count in verdicts.most_common():
            print(f"{count:6}  {verdict}")
        sys.exit(1 if fails else 0)


if __name__ == "__main__":
    main()
