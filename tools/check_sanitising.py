#!/usr/bin/env python3
"""Removes all hidden information from every PDF below a folder and lets others look for it.

    tools/check_sanitising.py DIR [-j JOBS]

A file fails when the program crashes or takes over 60 seconds, when poppler still finds a title, an
author, a script, an address or an attached file in the copy, when its first page looks different
but for the notes and links on it, when qpdf --check finds more wrong with the copy than with the original, or
when the program itself still finds what it says it can remove. Refusals are counted by their
reasons. Ends with status 1 when any file failed.
"""

import re
import tempfile
from collections import namedtuple
from pathlib import Path

from check_redaction import count_changes, count_stray_changes, output, picture, reads_the_same
from every_pdf import check_every_pdf
from pdf_contents import Contents
from program import Program, Refused, damage

TIME_LIMIT = 60
Option = namedtuple("Option", "text")
NOTES = ["comments", "fileAttachments", "linksActionsJavaScript"]


def left_over(copy):
    """What poppler can tell about the document besides its pages."""
    info = output("pdfinfo", copy).decode(errors="replace")
    found = re.findall(r"^(?:Title|Author|Subject|Keywords|Creator|Producer): +\S.*", info, re.M)
    scripts = output("pdfinfo", "-js", copy).strip()
    addresses = output("pdfinfo", "-url", copy).strip().splitlines()[1:]  # below a heading
    files = output("pdfdetach", "-list", copy).strip()
    found += ["a script"] * bool(scripts) + [line.decode(errors="replace") for line in addresses]
    return found + ["an attached file"] * (files not in (b"", b"0 embedded files"))


def boxes_of(pdf):
    return {name: [float(number) for number in numbers.split()] for name, numbers in
            re.findall(r"(Media|Crop)Box: +(.*)", output("pdfinfo", "-box", pdf).decode())}


def unlisted_fields(pdf):
    """Where fields stand on the first page in a document that has no form, in parts of the page."""
    with Contents(pdf) as contents:
        if contents.resolved(contents.trailer["/Root"]).get("/AcroForm") or not contents.pages:
            return []
        listed = contents.resolved(contents.value(contents.pages[0]).get("/Annots")) or []
        rects = [one["/Rect"] for one in map(contents.resolved, listed)
                 if one and one.get("/Subtype") == "/Widget" and "/Rect" in one]
    left, bottom, right, top = boxes_of(pdf)["Media"]
    return [{"rect": {"x": (min(x, other_x) - left) / (right - left),
                      "y": (top - max(y, other_y)) / (top - bottom),
                      "width": abs(other_x - x) / (right - left),
                      "height": abs(other_y - y) / (top - bottom)}, "options": None}
            for x, y, other_x, other_y in rects]


def paper_around(pdf, width, height):
    """Where the whole first page lies, in pixels of the part of it that is seen."""
    boxes = boxes_of(pdf)
    left, bottom, right, top = boxes["Crop"]
    across, up = width / (right - left), height / (top - bottom)
    media = boxes["Media"]
    return ((media[0] - left) * across, (top - media[3]) * up, (media[2] - media[0]) * across,
            (media[3] - media[1]) * up)


def edge_of(pdf):
    """Boxes on the outermost pixels of a cropped page: they show what lies beyond it as well."""
    boxes, drawn = boxes_of(pdf), picture(pdf, [])
    if not drawn or boxes.get("Crop") == boxes.get("Media"):
        return []
    width, height = drawn[0], len(drawn[1])
    return [(0, 0, -2, height), (0, 0, width, -2), (width + 1, 0, width, height),
            (0, height + 1, width, height)]


def looks_different(reference, copy, fields):
    """How many pixels changed, and whether all of them are in form fields."""
    edge = edge_of(reference)
    before = picture(reference, edge)
    # What is placed anew may move by a part of a pixel.
    changes = count_stray_changes(before, picture(copy, edge), [])
    if not before or changes in range(4):
        return changes, False
    fields = fields or unlisted_fields(reference)
    left, top, width, height = paper_around(reference, before[0], len(before[1]))
    boxes = [(left + box["x"] * width, top + box["y"] * height,
              left + (box["x"] + box["width"]) * width,
              top + (box["y"] + box["height"]) * height)
             for box in (field["rect"] for field in fields)] + edge
    return changes, count_changes(picture(reference, boxes), picture(copy, boxes)) in range(4)


def judge(pdf, reference, copy, findings, fields):
    if damage(copy) > damage(pdf):
        return "copy is damaged", ""
    if found := left_over(copy):
        return "information is left", "; ".join(found[:3])
    if copy.read_bytes() == pdf.read_bytes():
        return "good", ""  # there was nothing to remove
    changes, only_fields = looks_different(reference, copy, fields)
    if changes not in range(4):
        # Poppler draws some fields itself, and not quite as others do, but with the same words; of
        # lists it shows other lines.
        lists = [Option(text) for field in fields for text in map(str, field["options"] or [])]
        is_fine = only_fields and reads_the_same(reference, copy, 1, lists)
        return "fields look different" if is_fine else "looks different", f"{changes} pixels"
    if found := [row["detail"] for row in findings if row["removable"] and row["count"]]:
        return "finds something again", found[0][:100]
    return "good", ""


def save_copy(program, pdf, copy, command, **args):
    """The copy's document."""
    document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
    program.call(command, documentId=document, **args)
    program.call("save_document", documentId=document, outputPath=str(copy))
    return document


def check(pdf):
    """(verdict, detail) for one file."""
    with tempfile.TemporaryDirectory() as name:
        reference, copy = Path(name) / "without_notes.pdf", Path(name) / "sanitised.pdf"
        program = Program(TIME_LIMIT)
        verdict, detail, fields, findings = None, "", [], []
        try:
            document = save_copy(program, pdf, reference, "remove_hidden", categories=NOTES)
            form = program.call("list_form_fields", documentId=document)
            fields = [field for field in form["fields"] if field["page"] == 0]
            document = save_copy(program, pdf, copy, "sanitize_document")
            findings = program.call("find_hidden_data", documentId=document)
        except Refused as refusal:
            verdict, detail = "refused", str(refusal)
        except (OSError, ValueError):  # the program has gone
            verdict = "no answer"
        verdict = program.end() or verdict
        return (verdict, detail) if verdict else judge(pdf, reference, copy, findings, fields)


if __name__ == "__main__":
    check_every_pdf(__doc__, check, {"good", "refused", "fields look different"})
