#!/usr/bin/env python3
"""Works through files that keep whoever reads them busy for ever with every command, and says what
each takes: seconds, those of a processor, the longest wait for another document, and memory.

    tools/check_endless.py [NAME...]     the names of files: see tools/endless_files.py

Each command has to end within 20 seconds of processor time, with a result or a reason. Meanwhile
another document answers within one second, which takes a machine that has nothing else to do, and
all processes of the program together stay below 1 GB. Ends with status 1 when one did not.
"""

import json
import os
import random
import subprocess
import sys
import tempfile
import threading
import time
from pathlib import Path

from changes import CHANGES, SAMPLE, WHOLE_PAGE
from endless_files import FILES
from program import ROOT

LONGEST_COMMAND = 20
LONGEST_WAIT = 1
MOST_MEMORY = 1000  # MB


class Program:
    """One run of the command tool, which does several things at once."""

    def __init__(self):
        self.process = subprocess.Popen([ROOT / "build/orvanpdf-invoke"], stdin=subprocess.PIPE,
                                        stdout=subprocess.PIPE, stderr=subprocess.DEVNULL, text=True)
        self.answers = {}
        self.news = threading.Condition()
        self.count = 0
        self.has_ended = False
        threading.Thread(target=self.read, daemon=True).start()

    def read(self):
        for line in self.process.stdout:
            answer = json.loads(line)
            if "channel" in answer or "event" in answer:
                continue
            with self.news:
                self.answers[answer["id"]] = answer
                self.news.notify_all()
        with self.news:
            self.has_ended = True
            self.news.notify_all()

    def call(self, command, **args):
        """The whole answer; without "ok" when it was refused or did not come."""
        with self.news:
            self.count += 1
            number = self.count
            self.process.stdin.write(json.dumps({"id": number, "command": command, "args": args}) + "\n")
            self.process.stdin.flush()
            self.news.wait_for(lambda: number in self.answers or self.has_ended, 20 * LONGEST_COMMAND)
            return self.answers.pop(number, {"error": "the program has " +
                                             ("ended" if self.has_ended else "no answer")})

    def processes(self):
        """Itself, and all that it has started."""
        processes = [self.process.pid]
        for process in processes:
            try:
                for task in Path(f"/proc/{process}/task").iterdir():
                    processes += map(int, (task / "children").read_text().split())
            except OSError:
                pass  # it has just ended
        return processes

    def processor_time(self):
        """Of all its processes, also of those that have ended, in seconds."""
        ticks = 0
        for process in self.processes():
            try:
                fields = Path(f"/proc/{process}/stat").read_text().rpartition(")")[2].split()
                ticks += sum(map(int, fields[11:15]))
            except OSError:
                pass
        return ticks / os.sysconf("SC_CLK_TCK")

    def memory(self):
        """Of all its processes, in MB; what they share counts once."""
        total = 0
        for process in self.processes():
            try:
                rollup = Path(f"/proc/{process}/smaps_rollup").read_text()
                total += int(rollup.partition("\nPss:")[2].split()[0])
            except (OSError, IndexError):
                pass  # it has just ended
        return total / 1024


class Watch:
    """Looks at the program's memory and at how soon it draws a page of another document."""

    def __init__(self, program):
        self.program = program
        self.memory = self.wait = 0
        document = program.call("open_pdf", path=str(SAMPLE), opId="sound")["ok"]["id"]
        threading.Thread(target=self.look, daemon=True).start()
        threading.Thread(target=self.draw, args=[document], daemon=True).start()

    def look(self):
        while not self.program.has_ended:
            self.memory = max(self.memory, self.program.memory())
            time.sleep(0.05)

    def draw(self, document):
        while not self.program.has_ended:
            start = time.monotonic()
            self.program.call("render_page", documentId=document, index=0, scale=0.5)
            self.wait = max(self.wait, time.monotonic() - start)
            time.sleep(0.1)


def look(attempt, _random, page):
    attempt("render_page", index=page, scale=1)
    attempt("extract_text_layout", page=page)
    attempt("find_text", query="e", matchCase=False, wholeWord=False)
    attempt("redact_word_at", page=page, x=0.2, y=0.1)
    attempt("redact_search", spec={"query": {"kind": "phrase", "value": "word"}, "wholeWord": False,
                                   "caseSensitive": False})
    attempt("ocr_page_class", page=page)
    attempt("list_comments")
    attempt("list_header_footers")


def make_files(attempt, _random, page):
    with tempfile.TemporaryDirectory() as folder:
        attempt("export_document_text", outputPath=folder + "/text.txt")
        attempt("export_pages_to_image", indices=[page], outputDir=folder, baseName="page",
                format="png", dpi=100)
        attempt("extract_pages", indices=[page], outputPath=folder + "/extracted.pdf")
        attempt("split_document", mode={"kind": "everyN", "value": 1}, outputDir=folder,
                baseName="part")
        attempt("save_document", outputPath=folder + "/saved.pdf")
        attempt("protect_document", ownerPassword="owner", outputPath=folder + "/protected.pdf")


def make_files_of_request(attempt, document, page):
    with tempfile.TemporaryDirectory() as folder:
        attempt("combine_documents", request={
            "pages": [{"sourceId": document, "pageIndex": page, "rotation": 90}] * 2,
            "bookmarks": [], "outputPath": folder + "/combined.pdf"})
        attempt("apply_annotations", request={
            "documentId": document, "outputPath": folder + "/drawn.pdf",
            "annotations": [{"kind": "rectangle", "page": page, "color": [0, 0, 255], "opacity": 1,
                             "strokeWidth": 2, "rect": {"page": page, **WHOLE_PAGE}}]})


def work_through(program, pdf, say):
    watch = Watch(program)
    is_good = True

    def attempt(command, **args):
        nonlocal is_good
        watch.memory = watch.wait = 0
        start = time.monotonic()
        processor_start = program.processor_time()
        answer = program.call(command, **args)
        taken = time.monotonic() - start
        processor_time = program.processor_time() - processor_start
        has_kept = (processor_time <= LONGEST_COMMAND and watch.wait <= LONGEST_WAIT and
                    watch.memory <= MOST_MEMORY and not program.has_ended)
        is_good &= has_kept
        say(f"{'  ' if has_kept else '! '}{command:26}{taken:5.1f} s{processor_time:6.1f} s{watch.wait:6.2f} s"
            f"{watch.memory:6.0f} MB  {answer.get('error', '')}")
        return answer.get("ok", answer.get("bytes"))

    def on_document(document):
        return lambda command, **args: attempt(command, documentId=document, **args)

    source = random.Random(1)
    for change in [look, make_files, *CHANGES]:
        document = attempt("open_pdf", path=pdf, opId="endless")
        if document is None:
            break
        change(on_document(document["id"]), source, 0)
        if change is make_files:
            make_files_of_request(attempt, document["id"], 0)
        program.call("close_pdf", documentId=document["id"])
    attempt("document_properties", path=pdf)
    with tempfile.TemporaryDirectory() as folder:
        attempt("compress_document", request={"inputPath": pdf, "level": "medium",
                                              "outputPath": folder + "/small.pdf"})
    return is_good


def main():
    names = sys.argv[1:]
    is_good = True
    for make in FILES:
        if names and make.__name__ not in names:
            continue
        print(make.__name__, flush=True)
        with tempfile.TemporaryDirectory() as folder:
            pdf = folder + "/endless.pdf"
            Path(pdf).write_bytes(make())
            program = Program()
            is_good &= work_through(program, pdf, lambda line: print(line, flush=True))
            program.process.kill()
    sys.exit(not is_good)


if __name__ == "__main__":
    main()
