#!/usr/bin/env python3
"""Fills in every form below a folder and looks at the saved copies with other programs.

    tools/check_forms.py DIR [-j JOBS]

Texts get words in two alphabets, boxes are ticked, options chosen. A file fails when the program
crashes or refuses, when qpdf --check finds more wrong with the copy than with the original, when
poppler and mupdf read other words in a field than were put in, when the program's own picture of a
field has its ink in another place than poppler's, or when changing the hint of one field changes
what either program shows of the pages.

Then every text field gets a number or date as people type it. A file also fails when a field does
not take the example that the program itself gives, or when poppler or mupdf miss a digit in the
picture of a field and the program has not said that it can't be seen whole. Ends with status 1 when
any file failed.
"""

import base64
import json
import re
import subprocess
import tempfile
from collections import Counter
from pathlib import Path

from every_pdf import check_every_pdf
from program import Program, Refused, damage

TIME_LIMIT = 240
WORDS = "Уговор čšž 12,50"
PIXELS_ASTRAY = 3
PAGES_COMPARED = 20


def patch_for(field):
    """What to put into a field; none for buttons and signatures."""
    if field["kind"] == "text":
        return {"kind": "text", "value": WORDS}
    if field["kind"] in ("checkbox", "radioButton"):
        return {"kind": "checked", "checked": True}
    if field["kind"] in ("comboBox", "listBox") and field["options"]:
        return {"kind": "selection", "indices": [len(field["options"]) - 1]}
    return None


def fill(program, pdf, copy):
    """The fields as they are listed in the end."""
    document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
    form = program.call("list_form_fields", documentId=document)
    for field in form["fields"]:
        patch = patch_for(field)
        if not patch:
            continue
        answer = program.call("commit_and_recompute", documentId=document, page=field["page"],
                              annotIndex=field["annotIndex"], patch=patch)
        form = answer["summary"]
    program.call("save_document", documentId=document, outputPath=str(copy))
    return form["fields"]


def example_in(message):
    """What the program suggests to type in place of what it refused."""
    found = re.search(r"such as (.+?)(?: for .+)?\.$", message) or re.search(r"equal to ([-\d.]+?)[ .]", message)
    return found.group(1) if found else None


def type_numbers(program, pdf, copy):
    """What is wrong with what fields take, the fields in the end, and those that do not show all."""
    document = program.call("open_pdf", path=str(pdf), opId="type")["id"]
    form = program.call("list_form_fields", documentId=document)
    complaints, cut_off = [], set()
    for field in form["fields"]:
        if (field["kind"] != "text" or field["readOnly"] or field["calculated"]
                or field["password"]):
            continue
        # One letter more than fits would be cut off, one less could hide that the last is.
        text = "1234567890123456789"[:min(field["maxLen"] or 9, 17)]
        for attempt in range(3):
            answer = program.call("commit_and_recompute", documentId=document, page=field["page"],
                                  annotIndex=field["annotIndex"], mustSuitFormat=True,
                                  patch={"kind": "text", "value": text})
            cut_off |= {one["fieldName"] for one in answer["shortcomings"]}
            refusal = answer["validationError"]
            if not refusal:
                break
            text = example_in(refusal["message"])
            if attempt == 2 or not text:
                complaints.append(f"{field['fieldName']}: takes nothing: {refusal['message']}")
                break
        form = answer["summary"]
    program.call("save_document", documentId=document, outputPath=str(copy))
    program.call("close_pdf", documentId=document)
    return complaints, form["fields"], cut_off


def missing_digits(field, page):
    """What poppler and mupdf do not see of a number in a field."""
    typed = re.sub(r"\D", "", field["value"] or "")
    place = page.place(field["rect"])
    if place[2] <= 0 or place[3] <= 0:
        return None  # beside the page
    for reader, words in zip(("poppler", "mupdf"), page.words(place)):
        if typed not in re.sub(r"\D", "", words):
            return f"{typed} was typed, {reader} reads {words!r}"
    return None


def output_of(*command):
    return subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.DEVNULL,
                          timeout=TIME_LIMIT, check=False).stdout


def pictures(pdf, index):
    """What poppler and mupdf show of a page."""
    number = str(index + 1)
    return [read_pgm(output_of("pdftoppm", "-r", "50", "-gray", "-f", number, "-l", number, pdf)),
            read_pgm(output_of("mutool", "draw", "-q", "-r", "50", "-c", "gray", "-F", "pgm", "-o",
                               "-", pdf, number))]


def give_hint(program, pdf, hint, copy):
    """The fields; none where the copy has not been made."""
    document = program.call("open_pdf", path=str(pdf), opId="hint")["id"]
    fields = program.call("list_form_fields", documentId=document)["fields"]
    if fields:
        program.call("update_form_field", documentId=document, page=fields[0]["page"],
                     annotIndex=fields[0]["annotIndex"], props={"tooltip": hint})
        program.call("save_document", documentId=document, outputPath=str(copy))
    program.call("close_pdf", documentId=document)
    return fields


def changed_by_a_hint(program, original, folder):
    """What looks otherwise once one field has another hint."""
    # Some files leave the looks of fields to each program: these are settled with the first change.
    pdf, copy = folder / "settled.pdf", folder / "hint.pdf"
    fields = give_hint(program, original, "A hint", pdf) and give_hint(program, pdf, "Another", copy)
    changes = []
    for index in sorted({field["page"] for field in fields})[:PAGES_COMPARED]:
        for reader, before, after in zip(("poppler", "mupdf"), pictures(pdf, index),
                                         pictures(copy, index)):
            differing = sum(abs(a - b) > 100 for a, b in zip(before[2], after[2]))
            if before[:2] != after[:2] or differing > PIXELS_ASTRAY:
                changes.append(f"page {index + 1} changes in {reader} with a hint: "
                               f"{differing} points")
    return changes


class Page:
    """One page of the filled copy, as other programs see it, at 72 dots an inch."""

    def __init__(self, pdf, index, own_picture, folder):
        number = str(index + 1)
        boxes = output_of("pdfinfo", "-box", "-f", number, "-l", number, pdf).decode("utf-8", "replace")
        box = lambda name: [float(side) for side in
                            re.search(rf"{name}:\s+(.*)", boxes).group(1).split()]
        self.media, self.crop = box("MediaBox"), box("CropBox")
        self.turns = int(re.search(r"rot:\s+(\d+)", boxes).group(1)) // 90 % 4
        # Poppler does not know pages that are measured in other units than points.
        self.has_points = b"/UserUnit" not in output_of("mutool", "show", pdf, f"pages/{number}")
        self.pdf, self.number = pdf, number
        lines = json.loads(output_of("mutool", "draw", "-q", "-F", "stext.json", pdf, number))
        self.lines = [(line["bbox"], line["text"]) for page in lines["pages"]
                      for block in page["blocks"] for line in block.get("lines", [])]
        picture = folder / "own.png"
        picture.write_bytes(own_picture)
        self.pictures = [
            read_pgm(output_of("pdftoppm", "-r", "72", "-cropbox", "-gray", "-f", number, "-l",
                               number, pdf)),
            read_pgm(output_of("mutool", "draw", "-q", "-r", "96", "-c", "gray", "-F", "pgm", "-o",
                               "-", picture))]

    def place(self, rect):
        """Left, top, right and bottom in the picture of a part of the media box as displayed."""
        width, height = (self.media[2] - self.media[0], self.media[3] - self.media[1])
        sides = [self.crop[0] - self.media[0], self.media[3] - self.crop[3],
                 self.media[2] - self.crop[2], self.crop[1] - self.media[1]]
        if self.turns % 2:
            width, height = height, width
        self.cut = sides[-self.turns % 4], sides[(1 - self.turns) % 4]  # left and top
        left, top = rect["x"] * width - self.cut[0], rect["y"] * height - self.cut[1]
        return left, top, left + rect["width"] * width, top + rect["height"] * height

    def words(self, place):
        """What poppler and mupdf read there."""
        left, top, right, bottom = place
        poppler = output_of("pdftotext", "-r", "72", "-f", self.number, "-l", self.number,
                            "-x", str(round(left + self.cut[0])), "-y", str(round(top + self.cut[1])),
                            "-W", str(round(right - left)), "-H", str(round(bottom - top)),
                            self.pdf, "-")
        def stands_here(box):
            width = min(right, box["x"] + box["w"]) - max(left, box["x"])
            height = min(bottom, box["y"] + box["h"]) - max(top, box["y"])
            # Text that is cut off at the field's edge reaches over it.
            smaller = min((right - left) * (bottom - top), box["w"] * box["h"])
            return width > 0 and height > 0 and width * height > smaller / 3

        mupdf = "".join(text for box, text in self.lines if stands_here(box))
        return "".join(poppler.decode().split()), "".join(mupdf.split())

    def ink(self, place):
        """Where each picture of the field is not of its ground: left, top, right, bottom."""
        return [ink_box(picture, place) for picture in self.pictures]


def read_pgm(data):
    width, height = (int(number) for number in data.split(None, 3)[1:3])
    return width, height, data[-width * height:]


def ink_box(picture, place):
    width, height, data = picture
    left, top, right, bottom = (round(side) for side in place)
    # Borders are drawn a little different everywhere.
    columns = range(max(left + 4, 0), min(right - 4, width))
    rows = range(max(top + 4, 0), min(bottom - 4, height))
    if not columns or not rows:
        return None
    ground = Counter(data[y * width + x] for y in rows for x in columns).most_common(1)[0][0]
    ink = [(x, y) for y in rows for x in columns if abs(data[y * width + x] - ground) > 80]
    if not ink:
        return None
    xs, ys = zip(*ink)
    return min(xs), min(ys), max(xs), max(ys)


def keep_upright(pdf):
    """The names of fields that turned pages show beside their place: nobody can check these."""
    form = json.loads(output_of("qpdf", "--json", "--json-key=acroform", pdf))
    return {field["fullname"] for field in form["acroform"]["fields"]
            if field["annotation"]["annotationflags"] & 16}


def complaint(field, page):
    """What is wrong with one filled field; none when it is well."""
    place = page.place(field["rect"])
    if place[2] - place[0] < 60 or place[3] - place[1] < 8:
        return None  # has no room for the words
    if field["kind"] == "text" and field["value"] == WORDS and not field["password"]:
        expected = "".join((field["displayValue"] or WORDS).split())
        for reader, words in zip(("poppler", "mupdf"), page.words(place)):
            if expected[:5] not in words:
                return f"{reader} reads {words!r}"
    if field["kind"] != "text" or place[3] - place[1] < 12:
        return None  # lists and buttons are each program's own; low fields have no rows to compare
    poppler, own = page.ink(place)
    if (poppler is None) != (own is None):
        return "there is ink in one picture only"
    if own and max(abs(a - b) for a, b in zip(own, poppler)) > PIXELS_ASTRAY:
        return f"the ink is at {own} here, at {poppler} in poppler"
    return None


def look_at(program, copy, fields, judge, folder):
    """What judge(field, page) finds wrong with the fields of a saved copy."""
    details = []
    upright = keep_upright(copy)
    document = program.call("open_pdf", path=str(copy), opId="check")["id"]
    for index in sorted({field["page"] for field in fields}):
        picture = base64.b64decode(
            program.call("render_page", documentId=document, index=index, scale=1))
        page = Page(copy, index, picture, folder)
        for field in fields:
            is_certain = page.has_points and field["fieldName"] not in upright
            if field["page"] != index or not is_certain:
                continue
            wrong = judge(field, page)
            if wrong:
                details.append(f"{field['fieldName']}: {wrong}")
    program.call("close_pdf", documentId=document)
    return details


def check(pdf):
    """(verdict, detail) for one file."""
    with tempfile.TemporaryDirectory() as name:
        folder = Path(name)
        copy = folder / "filled.pdf"
        program = Program(TIME_LIMIT)
        details = []
        try:
            details += changed_by_a_hint(program, pdf, folder)
            fields = fill(program, pdf, copy)
            if not fields:
                return program.end() or "no fields", ""
            details += look_at(program, copy, fields, complaint, folder)
            typed = folder / "typed.pdf"
            complaints, fields, cut_off = type_numbers(program, pdf, typed)
            seen = [field for field in fields if field["fieldName"] not in cut_off
                    and field["kind"] == "text" and not field["password"]
                    and not field["readOnly"] and not field["calculated"]]
            details += complaints + look_at(program, typed, seen, missing_digits, folder)
            verdict = "fields look wrong" if details else "good"
        except Refused as refusal:
            text = str(refusal)
            # A broken file may open, to be looked at, although nothing else can be done with it.
            is_broken = text.startswith("list_form_fields") and damage(pdf) > 0
            expected = (text.startswith("open_pdf") or "digitally signed" in text or "XFA" in text
                        or "owner of this PDF" in text or is_broken)
            verdict, details = "refused" if expected else "command failed", [text]
        except (OSError, ValueError, KeyError, AttributeError) as error:
            verdict, details = "no answer", [repr(error)]
        verdict = program.end() or verdict
        if verdict == "good" and damage(copy) > damage(pdf):
            verdict = "filled copy is damaged"
        return verdict, "".join(f"\n    {detail}" for detail in details)


if __name__ == "__main__":
    check_every_pdf(__doc__, check, {"good", "no fields", "refused"})
