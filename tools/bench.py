#!/usr/bin/env python3
"""Speed on a long document, side by side with other programs where they are installed.

    tools/bench.py [FILE]

Without a file, a book of 350 pages is joined from the project's sample. Times are in seconds, the
best of several, and include the start of the program. What is done to files comes first, beside
qpdf, with the ratio: 1 is as fast, 2 takes twice as long. The second ratio is that of the processor
time, which also means something while others use the machine. What takes long comes last: whoever
has seen enough can end it there.
"""

import json
import os
import resource
import shutil
import subprocess
import sys
import tempfile
import time
from pathlib import Path

from window_start import first_page_time

ROOT = Path(__file__).parent.parent
BUILD = ROOT / "build"
INVOKE = BUILD / "orvanpdf-invoke"
SAMPLE = ROOT / "tests" / "fixtures" / "sample.pdf"
DPI = 100


class Program:
    """One run of the command tool."""

    def __init__(self, *pdfs):
        self.process = subprocess.Popen([INVOKE], stdin=subprocess.PIPE, stdout=subprocess.PIPE)
        self.documents = []
        for pdf in pdfs:
            self.send("open_pdf", path=str(pdf), opId="bench")
            self.documents.append(json.loads(self.process.stdout.readline())["ok"])
        self.document = self.documents[0]["id"]
        self.page_count = self.documents[0]["pageCount"]

    def send(self, command, **args):
        request = json.dumps({"command": command, "args": args}) + "\n"
        self.process.stdin.write(request.encode())
        self.process.stdin.flush()

    def run(self, requests):
        """Sends all requests at once and waits for their answers."""
        for command, args in requests:
            self.send(command, documentId=self.document, **args)
        self.process.stdin.close()
        failures = [line[:200] for line in self.process.stdout if b'"error":' in line[:40]]
        self.process.wait()
        if failures:
            sys.exit(f"A command failed: {failures[0]}")


def draw_pages(pdf, last=None):
    program = Program(pdf)
    program.run([("render_page", {"index": index, "scale": DPI / 72})
                 for index in range(last or program.page_count)])


def change_page(pdf, target, command, **args):
    program = Program(pdf)
    # Answered first: commands that are sent together run side by side.
    program.send(command, documentId=program.document, indices=[9], **args)
    program.process.stdout.readline()
    program.run([("save_document", {"outputPath": str(target)})])


def extract_pages(pdf, target):
    program = Program(pdf)
    program.run([("extract_pages", {"indices": list(range(0, program.page_count, 2)),
                                    "outputPath": str(target)})])


def split(pdf, size, folder):
    Program(pdf).run([("split_document", {"mode": {"kind": "everyN", "value": size},
                                          "outputDir": str(folder), "baseName": "part"})])


def combine(pdfs, target):
    program = Program(*pdfs)
    pages = [{"sourceId": document["id"], "pageIndex": index, "rotation": 0}
             for document in program.documents for index in range(document["pageCount"])]
    program.run([("combine_documents", {"request": {"pages": pages, "bookmarks": [],
                                                    "outputPath": str(target)}})])


def processor_time():
    used = resource.getrusage(resource.RUSAGE_CHILDREN)
    return used.ru_utime + used.ru_stime


def change_time(pdf, command, **args):
    """The processor time of one change, without that of opening the document."""
    def run(*requests):
        return elapsed_time(lambda: Program(pdf).run(requests), processor_time)
    return min(run((command, args)) for _ in range(3)) - min(run() for _ in range(3))


def text_edit(pdf, page):
    """What changes the first paragraph of a page."""
    program = Program(pdf)
    program.send("extract_text_layout", documentId=program.document, page=page, fonts=False)
    block = json.loads(program.process.stdout.readline())["ok"]["blocks"][0]
    program.run([])
    run = {"text": "Another line", "color": None, "fontSize": None, "fontFlags": None,
           "fontFamily": None}
    return {"blockId": block["id"], "objectIds": block["objectIds"], "alignment": None,
            "newRuns": [run]}


def elapsed_time(work, clock=time.perf_counter):
    start = clock()
    work()
    return clock() - start


def best_times(*works, clock=time.perf_counter):
    """In turns, so that what else the machine does falls on all of them. Short ones vary more."""
    rounds = []
    while len(rounds) < 3 or sum(map(sum, rounds)) < 3 * len(works):
        rounds.append([elapsed_time(work, clock) for work in works])
    return [min(times) for times in zip(*rounds)]


def run_tool(*command):
    subprocess.run([str(part) for part in command], check=False,
                   stdin=subprocess.DEVNULL, stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL)


def tell(task, seconds, remark=""):
    print(f"{task:22} {seconds:.3f}   {remark}", flush=True)


def beside_qpdf(task, work, *arguments):
    """What the program does with a file, and qpdf with these arguments."""
    works = work, lambda: run_tool("qpdf", *arguments)
    own, qpdf = best_times(*works)
    own_work, others = best_times(*works, clock=processor_time)
    tell(task, own, f"{own / qpdf:.2f} times the {qpdf:.3f} of qpdf, "
                    f"{own_work / others:.2f} times its processor time")


def beside(task, work, *commands, measure=best_times):
    """And other programs, where they are installed."""
    commands = [command for command in commands if shutil.which(command[0])]
    own, *others = measure(work, *(lambda command=command: run_tool(*command)
                                   for command in commands))
    tell(task, own, compared({command[0]: seconds for command, seconds in zip(commands, others)},
                             own))


def compared(others, own):
    return "  ".join(f"{name} {seconds:.3f} ({seconds / own:.1f} times)"
                     for name, seconds in others.items())


def window_time(*command):
    return min(first_page_time(*command) for _ in range(5))


def build_program(folder):
    """As the first `make run` does, once the packages are installed."""
    for command in (["-S", ROOT, "-B", folder, "-G", "Ninja", "-DBUILD_TESTING=OFF"],
                    ["--build", folder, "--target", "orvanpdf", "screencapture"]):
        subprocess.run(["cmake", *command], env={**os.environ, "CCACHE_DISABLE": "1"}, check=True,
                       stdout=subprocess.DEVNULL)


def join_pages(source, count, target):
    subprocess.run(["qpdf", "--empty", "--pages", source, ",".join(["1"] * count), "--", target],
                   check=True)


def write_ledger(path, count):
    """Pages that share nothing: each has text, a link and a field of its own."""
    objects = [b"<</Type/Catalog/Pages 2 0 R/AcroForm 4 0 R>>"]
    pages = [5 + 4 * page for page in range(count)]
    objects.append(b"<</Type/Pages/Count %d/Kids[%s]>>" %
                   (count, b" ".join(b"%d 0 R" % page for page in pages)))
    objects.append(b"<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>")
    objects.append(b"<</DA(/F1 10 Tf 0 g)/DR<</Font<</F1 3 0 R>>>>/Fields[%s]>>" %
                   b" ".join(b"%d 0 R" % (page + 3) for page in pages))
    for page in pages:
        text = b"BT /F1 10 Tf 50 800 Td 12 TL %s ET" % b"".join(
            b"(Line %d of the page of object %d) Tj T* " % (line, page) for line in range(40))
        objects += [
            b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents %d 0 R/Annots[%d 0 R %d 0 R]"
            b"/Resources<</Font<</F1 3 0 R>>>>>>" % (page + 1, page + 2, page + 3),
            b"<</Length %d>>stream\n%s\nendstream" % (len(text), text),
            b"<</Type/Annot/Subtype/Link/Rect[50 50 99 60]/Dest[5 0 R/Fit]>>",
            b"<</Type/Annot/Subtype/Widget/FT/Tx/T(f%d)/Rect[200 50 300 70]/F 4/P %d 0 R>>" %
            (page, page)]
    out = bytearray(b"%PDF-1.7\n")
    table = [b"0000000000 65535 f \n"]
    for number, text in enumerate(objects, 1):
        table.append(b"%010d 00000 n \n" % len(out))
        out += b"%d 0 obj\n%s\nendobj\n" % (number, text)
    start = len(out)
    out += b"xref\n0 %d\n%strailer\n<</Size %d/Root 1 0 R>>\nstartxref\n%d\n%%%%EOF\n" % (
        len(table), b"".join(table), len(table), start)
    path.write_bytes(out)


def main():
    with tempfile.TemporaryDirectory() as name:
        folder = Path(name)
        book = Path(sys.argv[1]) if len(sys.argv) > 1 and sys.argv[1] else folder / "book.pdf"
        if not book.exists():
            join_pages(SAMPLE, 350, book)
        long_document = folder / "long.pdf"
        join_pages(SAMPLE, 5000, long_document)
        form = folder / "form.pdf"
        write_ledger(form, 5000)
        ledger, paper = folder / "ledger.pdf", folder / "packed.pdf"
        write_ledger(ledger, 1000)
        subprocess.run(["qpdf", "--object-streams=generate", ledger, paper], check=True)
        if len(sys.argv) > 1 and sys.argv[1]:
            paper = book
        place = {"x": 0.1, "y": 0.1, "width": 0.1, "height": 0.1}
        note = {"kind": "addNote", "page": 2500, "x": 0.5, "y": 0.5, "text": "A", "author": "B"}

        saved, other = folder / "o.pdf", folder / "q.pdf"
        beside_qpdf("delete a page", lambda: change_page(paper, saved, "delete_pages"),
                    paper, "--pages", ".", "1-9,11-z", "--", other)
        beside_qpdf("turn a page", lambda: change_page(paper, saved, "rotate_pages", delta=90),
                    paper, "--rotate=+90:10", other)
        beside_qpdf("every second page", lambda: extract_pages(paper, saved),
                    paper, "--pages", ".", "1-z:odd", "--", other)
        beside_qpdf("split by tens", lambda: split(paper, 10, folder),
                    "--split-pages=10", paper, folder / "q%d.pdf")
        beside_qpdf("split 1,000 forms", lambda: split(ledger, 1, folder),
                    "--split-pages", ledger, folder / "q%d.pdf")
        beside_qpdf("combine two books", lambda: combine([paper, book], saved),
                    "--empty", "--pages", paper, book, "--", other)

        beside("start without work", lambda: run_tool(INVOKE))
        beside("open 5,000 pages", lambda: Program(long_document).run([]),
               ["pdfinfo", "-l", 5000, long_document])
        beside("first page as PNG", lambda: draw_pages(book, 1),
               ["pdftoppm", "-png", "-r", DPI, "-l", 1, book, folder / "p"],
               ["mutool", "draw", "-r", DPI, "-o", folder / "m.png", book, 1])

        tell("5,000 pages: a link", change_time(form, "add_link", page=2500, rect=place,
                                                url="http://example.org"))
        tell("  a paragraph's text", change_time(form, "apply_text_edit", page=2500,
                                                 edit=text_edit(form, 2500)))
        tell("  a comment", change_time(form, "mutate_comments", op=note))
        tell("  a field's value", change_time(form, "set_form_field_value", page=2500, annotIndex=1,
                                              patch={"kind": "text", "value": "A"}))
        tell("  without every second", change_time(form, "delete_pages",
                                                   indices=list(range(0, 5000, 2))))
        tell("  40 words on each", elapsed_time(lambda: Program(form).run(
            [("replace_all", {"query": "Line", "replacement": "Row", "matchCase": True,
                              "wholeWord": True})])))
        if shutil.which("Xvfb"):
            empty = BUILD / "empty-window"
            window = window_time(BUILD / "orvanpdf", book)
            tell("window with page 1", window,
                 compared({"an empty one": window_time(empty),
                           "that without imitated graphics": window_time(empty, "lean")}, window))
        beside("all pages as PNG", lambda: draw_pages(book),
               ["pdftoppm", "-png", "-r", DPI, book, folder / "p"],
               ["mutool", "draw", "-r", DPI, "-o", folder / "m%d.png", book],
               measure=lambda *works: [elapsed_time(work) for work in works])
        tell("first build", elapsed_time(lambda: build_program(folder / "build")))


if __name__ == "__main__":
    main()
