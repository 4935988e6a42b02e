#!/usr/bin/env python3
"""Opens every PDF below a folder, renders its first page, changes it and saves a copy.

    tools/check_corpus.py DIR [-j JOBS]

A file fails when the program crashes or takes over 20 seconds, when poppler draws a first page
that the program does not, when saving the unchanged document alters a byte, or when qpdf --check
finds more wrong with the saved copy than with the original. What cannot be opened by anybody is
fine. Ends with status 1 when any file failed.
"""

import base64
import subprocess
import tempfile
from pathlib import Path

from every_pdf import check_every_pdf
from program import Program, Refused, damage

TIME_LIMIT = 20


def poppler_draws(pdf, folder):
    """Whether poppler makes a picture of the first page, and not one for a page without a size."""
    try:
        subprocess.run(["pdftoppm", "-r", "20", "-l", "1", "-singlefile", pdf, folder / "page"],
                       stderr=subprocess.DEVNULL, timeout=TIME_LIMIT, check=False)
    except subprocess.TimeoutExpired:
        return False
    picture = folder / "page.ppm"
    return picture.exists() and picture.stat().st_size > 100


def work_through(program, pdf, folder):
    """The steps on one document. Raises Refused with the failing command."""
    document = program.call("open_pdf", path=str(pdf), opId="check")["id"]
    png = base64.b64decode(program.call("render_page", documentId=document, index=0, scale=1))
    if not png.startswith(b"\x89PNG"):
        raise Refused("render_page: no PNG")
    unchanged = folder / "unchanged.pdf"
    program.call("save_document", documentId=document, outputPath=str(unchanged))
    if unchanged.read_bytes() != pdf.read_bytes():
        return "unchanged copy differs"
    try:
        program.call("rotate_pages", documentId=document, indices=[0], delta=90)
    except Refused as refusal:
        if "digitally signed" in str(refusal):
            return "good"
        raise
    program.call("save_document", documentId=document, outputPath=str(folder / "changed.pdf"))
    return "good"


def check(pdf):
    """(verdict, detail) for one file."""
    with tempfile.TemporaryDirectory() as name:
        folder = Path(name)
        program = Program(TIME_LIMIT)
        detail = ""
        try:
            verdict = work_through(program, pdf, folder)
        except Refused as refusal:
            detail = str(refusal)
            verdict = "refused"
        except (OSError, ValueError):  # the program has gone
            verdict = "no answer"
        verdict = program.end() or verdict
        changed = folder / "changed.pdf"
        if verdict == "good" and changed.exists() and damage(changed) > damage(pdf):
            verdict = "saved copy is damaged"
        if verdict == "refused":
            before_first_page = detail.startswith(("open_pdf", "render_page"))
            if not before_first_page:
                verdict = "command failed"
            elif "password" not in detail and poppler_draws(pdf, folder):
                verdict = "only poppler draws it"
        return verdict, detail


if __name__ == "__main__":
    check_every_pdf(__doc__, check, {"good", "refused"})
