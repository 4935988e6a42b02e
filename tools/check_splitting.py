#!/usr/bin/env python3
"""Splits every PDF below a folder into single pages and looks at what each of them brings.

    tools/check_splitting.py DIR [-j JOBS]

A file fails when the program crashes or takes over 60 seconds, when a part looks different from its
page, when qpdf finds a part damaged or pictures and forms in it that it doesn't draw, or when all
parts together are larger than twice the file, leaving aside what each of them has to have: fonts,
and what several pages draw.
Of long documents a few pages are looked at. Refusals are counted by their reasons. Ends with
status 1 when any file failed.
"""

import subprocess
import tempfile
import zlib
from pathlib import Path

from check_redaction import count_changes, picture
from every_pdf import check_every_pdf
from pdf_contents import MASKS, WAYS_BACK, Contents, entries
from program import Program, Refused, damage

TIME_LIMIT = 60
LOOKED_AT = 5
FONT_DATA = {"/FontFile", "/FontFile2", "/FontFile3", "/ToUnicode"}
ROOM_PER_PAGE = 4096


def undrawn(part):
    """The pictures and forms that the part holds and no content of it asks for."""
    with Contents(part) as contents:
        page = contents.value(contents.pages[0])
        reachable = contents.reachable(page, WAYS_BACK | MASKS | {"/Annots"})
        return [number for number in reachable
                if isinstance(value := contents.value(number), dict)
                and value.get("/Subtype") in ("/Image", "/Form")
                and contents.data(number) is not None and not contents.is_drawn(number)]


def own_size(parts):
    """Of all parts, without fonts and with each picture and form counted once."""
    size, counted = 0, set()
    for part in parts:
        size += part.stat().st_size
        with Contents(part) as contents:
            fonts = {int(value.split()[0]) for holder in contents.objects
                     for key, value in entries(contents.value(holder)) if key in FONT_DATA}
            for number in contents.objects:
                if (data := contents.data(number)) is None:
                    continue
                digest = contents.digest(number)
                if number in fonts or digest in counted:
                    size -= len(zlib.compress(data))
                counted.add(digest)
    return size


def judge(pdf, parts):
    room = 2 * pdf.stat().st_size + ROOM_PER_PAGE * len(parts)
    if sum(part.stat().st_size for part in parts) > room and (size := own_size(parts)) > room:
        return "parts are too large", f"{size} of {pdf.stat().st_size} bytes"
    for index in range(0, len(parts), max(1, len(parts) // LOOKED_AT)):
        if damage(parts[index]) > damage(pdf):
            return "part is damaged", f"page {index + 1}"
        if (found := undrawn(parts[index])):
            return "part has more than it shows", f"page {index + 1}: objects {found[:5]}"
        before = picture(pdf, [], index + 1)
        changes = count_changes(before, picture(parts[index], []))
        if before and changes not in range(4):
            return "looks different", f"page {index + 1}: {changes} pixels"
    return "good", ""


def check(pdf):
    """(verdict, detail) for one file."""
    if subprocess.run(["qpdf", "--requires-password", pdf], capture_output=True).returncode == 0:
        return "locked", ""
    with tempfile.TemporaryDirectory() as folder:
        program = Program(TIME_LIMIT)
        verdict, detail, parts = None, "", []
        try:
            document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
            parts = program.call("split_document", documentId=document, outputDir=folder,
                                 baseName="part", mode={"kind": "everyN", "value": 1})
        except Refused as refusal:
            verdict, detail = "refused", str(refusal)
        except (OSError, ValueError):  # the program has gone
            verdict = "no answer"
        verdict = program.end() or verdict
        return (verdict, detail) if verdict else judge(pdf, [Path(part) for part in parts])


if __name__ == "__main__":
    check_every_pdf(__doc__, check, {"good", "refused", "locked"})
