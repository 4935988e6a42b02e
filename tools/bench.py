#!/usr/bin/env python3
"""Speed on a long document, side by side with other programs where they are installed.

    tools/bench.py [FILE]

Without a file, a book of 350 pages is joined from the project's sample. Times are in seconds, the
best of several, and include the start of the program.
"""

import json
import shutil
import subprocess
import sys
import tempfile
import time
from pathlib import Path

from window_start import first_page_time

ROOT = Path(__file__).parent.parent
INVOKE = ROOT / "build" / "orvanpdf-invoke"
SAMPLE = ROOT / "tests" / "fixtures" / "sample.pdf"
DPI = 100


class Program:
    """One run of the command tool."""

    def __init__(self, pdf):
        self.process = subprocess.Popen([INVOKE], stdin=subprocess.PIPE, stdout=subprocess.PIPE)
        self.send("open_pdf", path=str(pdf), opId="bench")
        answer = json.loads(self.process.stdout.readline())["ok"]
        self.document = answer["id"]
        self.page_count = answer["pageCount"]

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


def delete_page(pdf, target):
    program = Program(pdf)
    # Answered first: commands that are sent together run side by side.
    program.send("delete_pages", documentId=program.document, indices=[9])
    program.process.stdout.readline()
    program.run([("save_document", {"outputPath": str(target)})])


def split(pdf, folder):
    Program(pdf).run([("split_document", {"mode": {"kind": "everyN", "value": 1},
                                          "outputDir": str(folder), "baseName": "part"})])


def merge(pdf, target):
    program = Program(pdf)
    pages = [{"sourceId": program.document, "pageIndex": index, "rotation": 0}
             for index in range(program.page_count)] * 2
    program.run([("combine_documents", {"request": {"pages": pages, "bookmarks": [],
                                                    "outputPath": str(target)}})])


def best_time(work):
    times = []
    while len(times) < 3 or sum(times) < 3:  # short tasks vary more
        start = time.perf_counter()
        work()
        times.append(time.perf_counter() - start)
    return min(times)


def tool_time(*command):
    """None where the tool is not installed."""
    if shutil.which(command[0]) is None:
        return None
    return best_time(lambda: subprocess.run([str(part) for part in command], check=False,
                                            stdout=subprocess.DEVNULL, stderr=subprocess.DEVNULL))


def join_pages(source, count, target):
    subprocess.run(["qpdf", "--empty", "--pages", source, ",".join(["1"] * count), "--", target],
                   check=True)


def main():
    with tempfile.TemporaryDirectory() as name:
        folder = Path(name)
        book = Path(sys.argv[1]) if len(sys.argv) > 1 and sys.argv[1] else folder / "book.pdf"
        if not book.exists():
            join_pages(SAMPLE, 350, book)
        long_document = folder / "long.pdf"
        join_pages(SAMPLE, 5000, long_document)

        rows = []
        if shutil.which("Xvfb"):
            rows.append(("window with page 1", min(first_page_time(book) for _ in range(5)), {}))
        rows += [
            ("first page as PNG", best_time(lambda: draw_pages(book, 1)),
             {"pdftoppm": tool_time("pdftoppm", "-png", "-r", DPI, "-l", 1, book, folder / "p"),
              "mutool": tool_time("mutool", "draw", "-r", DPI, "-o", folder / "m.png", book, 1)}),
            ("all pages as PNG", best_time(lambda: draw_pages(book)),
             {"pdftoppm": tool_time("pdftoppm", "-png", "-r", DPI, book, folder / "p"),
              "mutool": tool_time("mutool", "draw", "-r", DPI, "-o", folder / "m%d.png", book)}),
            ("open 5,000 pages", best_time(lambda: Program(long_document).run([])),
             {"pdfinfo": tool_time("pdfinfo", "-l", 5000, long_document)}),
            ("delete a page", best_time(lambda: delete_page(book, folder / "o.pdf")),
             {"qpdf": tool_time("qpdf", book, "--pages", ".", "1-9,11-z", "--", folder / "q.pdf")}),
            ("split into pages", best_time(lambda: split(book, folder)),
             {"qpdf": tool_time("qpdf", book, "--split-pages", folder / "q%d.pdf")}),
            ("all pages twice", best_time(lambda: merge(book, folder / "o.pdf")),
             {"qpdf": tool_time("qpdf", "--empty", "--pages", book, book, "--", folder / "q.pdf")}),
        ]
    for task, own, others in rows:
        compared = "  ".join(f"{tool} {seconds:.2f} ({seconds / own:.1f} times)"
                             for tool, seconds in others.items() if seconds is not None)
        print(f"{task:20} {own:.2f}   {compared}")


if __name__ == "__main__":
    main()
