#!/usr/bin/env python3
"""Damages every PDF below a folder as disks and transfers do, and looks at the copy that is saved.

    tools/check_repairs.py DIR [-j JOBS]

A file fails when the program crashes or takes over 60 seconds, when poppler or mupdf has to repair
the copy, or when pages, words or parts of pictures are missing in it without a word about it. Refusals are counted by
their reasons; signed files, which nobody may rewrite, and such as they complain about already are
left out. Ends with status 1 when any file failed.
"""

import random
import re
import subprocess
import tempfile
from collections import Counter
from pathlib import Path
from typing import NamedTuple

from every_pdf import check_every_pdf
from program import Program, Refused

TIME_LIMIT = 60
BLOCK = 512
SIDE = 100  # of the pictures of pages, in pixels


def cut_off(chance, data):
    return data[:chance.randrange(len(data) * 3 // 10, len(data))]


def without_end(chance, data):
    return data[:-chance.randrange(10, 3000)]


def with_hole(chance, data):
    start, size = chance.randrange(0, len(data), BLOCK), BLOCK * chance.choice([1, 2, 8])
    return (data[:start] + bytes(size) + data[start + size:])[:len(data)]


def moved_down(chance, data):
    line = data.find(b"\n") + 1
    return data[:line] + b"%" + b"x" * chance.randrange(1, 90) + b"\n" + data[line:]


def with_wrong_offsets(chance, data):
    return re.sub(rb"(\d{10})(?= \d{5} n)",
                  lambda offset: b"%010d" % max(0, int(offset[1]) + chance.choice([0, 5, -7])), data)


def with_lost_table(chance, data):
    return re.sub(rb"startxref\s+\d+", b"startxref\n%d" % chance.randrange(len(data)), data)


def with_lost_sector(chance, data):
    start = chance.randrange(0, len(data), BLOCK)
    return data[:start] + data[start + BLOCK:]


def overwritten(chance, data):
    damaged = bytearray(data)
    for _ in range(20):
        start = chance.randrange(len(data) - 4)
        damaged[start:start + 4] = chance.randbytes(4)
    return bytes(damaged)


def mixed_up(chance, data):
    """With blocks of another part of it, as when two downloads write into one file."""
    start, size = chance.randrange(0, len(data), BLOCK), BLOCK * chance.choice([1, 8, 32])
    other = data[-start:][:size]
    return (data[:start] + other + data[start + len(other):])[:len(data)]


def sent_as_lines(chance, data):
    return re.sub(rb"\r\n|\r|\n", chance.choice([b"\n", b"\r\n"]), data)


def sent_as_text(_, data):
    return data.decode(errors="replace").encode()


DAMAGES = [cut_off, without_end, with_hole, with_lost_sector, overwritten, mixed_up, moved_down,
           with_wrong_offsets, with_lost_table, sent_as_lines, sent_as_text]


class Page(NamedTuple):
    words: list
    picture: bytes


def run(*command):
    try:
        done = subprocess.run(command, capture_output=True, timeout=TIME_LIMIT / 3, check=False)
    except subprocess.TimeoutExpired:
        return b"", f"{command[0]} finds no end"
    return done.stdout, done.stderr.decode(errors="replace")


def read(pdf):
    """Its pages, and the first complaint of poppler or mupdf about it."""
    text, complaint = run("pdftotext", "-raw", pdf, "-")
    drawn, more = run("pdftoppm", "-gray", "-scale-to-x", str(SIDE), "-scale-to-y", str(SIDE), pdf)
    repairs = re.findall("error.*|warning: .*repair.*", run("mutool", "info", pdf)[1])
    words = [page.split() for page in text.decode(errors="replace").split("\f")[:-1]]
    size = len(drawn) // max(len(words), 1)
    return ([Page(page, drawn[index * size:(index + 1) * size])
             for index, page in enumerate(words)],
            (complaint + more).split("\n")[0] or next(iter(repairs), ""))


def is_less(saved, whole):
    return len(saved) < len(whole) or any(
        Counter(before.words) - Counter(after.words) or
        sum(abs(old - new) > 64 for old, new in zip(before.picture, after.picture)) > 20
        for before, after in zip(whole, saved))


def read_changed(pdf):
    """The words of the sound file after a change. Fields that show something else than their value
    are drawn anew in it, as they are in every repaired one."""
    program = Program(TIME_LIMIT)
    with tempfile.TemporaryDirectory() as folder:
        changed = Path(folder, "changed.pdf")
        try:
            document = program.call("open_pdf", path=str(pdf), opId="change")["id"]
            program.call("rotate_pages", documentId=document, indices=[0], delta=360)
            program.call("save_document", documentId=document, outputPath=str(changed))
        except Refused:
            return read(pdf)[0]
        finally:
            program.end()
        return read(changed)[0]


def check(pdf):
    whole, complaint = read(pdf)
    if complaint or not whole:
        return "not sound before", complaint
    chance = random.Random(pdf.name)
    harm = chance.choice(DAMAGES)
    with tempfile.TemporaryDirectory() as folder:
        damaged, copy = Path(folder, "damaged.pdf"), Path(folder, "copy.pdf")
        damaged.write_bytes(harm(chance, pdf.read_bytes()))
        program = Program(TIME_LIMIT)
        try:
            document = program.call("open_pdf", path=str(damaged), opId="check")["id"]
            if program.call("is_document_signed", documentId=document):
                return "signed", ""
            loss = program.call("missing_part", documentId=document)
            program.call("save_document", documentId=document, outputPath=str(copy))
        except Refused as refusal:
            return "refused", str(refusal)
        except (OSError, ValueError):
            return program.end() or "crash", harm.__name__
        finally:
            program.end()
        saved, complaint = read(copy)
    if loss:
        return "loss told", ""
    if complaint:
        return "broken copy", f"{harm.__name__}: {complaint}"
    if is_less(saved, whole) and is_less(saved, read_changed(pdf)):
        return "untold loss", harm.__name__
    return "whole", ""


if __name__ == "__main__":
    check_every_pdf(__doc__, check, {"whole", "loss told", "refused", "signed", "not sound before"})
