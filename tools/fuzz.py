#!/usr/bin/env python3
"""Damages the PDFs below a folder at random and works through each with the program as it is built
with the sanitizers: opening, drawing, changes of every kind with undo and redo after each, saving,
compressing, signing and verifying.

    tools/fuzz.py DIR [--seconds N] [-j JOBS]    for so long
    tools/fuzz.py DIR --seed N                   one case again

What breaks is kept in build-sanitize/fuzz/, one folder for each place in the code: the damaged file
and a report with the seed that makes it again. A crash, a hang, a finding of the sanitizers, more
than 1.5 GB of memory, an undo that brings back something else, and written files that are worse
than what was opened count as broken; a refusal never does. Ends with status 1 when anything broke.
"""

import argparse
import os
import random
import re
import resource
import shutil
import subprocess
import sys
import tempfile
import time
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from changes import CHANGES, WHOLE_PAGE
from damaging import damaged
from program import ROOT, Program, Refused, damage

BUILD = ROOT / "build-sanitize"
FOUND = BUILD / "fuzz"
TIME_LIMIT = 240  # for all that is done with a file; the sanitizers make it several times slower
CHANGES_OF_A_CASE = 4
LARGEST_FILE = 1 << 20
ENVIRONMENT = {**os.environ,
               "ASAN_OPTIONS": "detect_leaks=0:allocator_may_return_null=1:hard_rss_limit_mb=1500:"
                               "quarantine_size_mb=32:handle_abort=1",
               "UBSAN_OPTIONS": "print_stacktrace=1"}
# A finding of the sanitizers in the project's code, or in a library that it called. PDFium draws in
# copies of the process, as it may break there.
OWN_FAULT = re.compile(r"runtime error: |ERROR: AddressSanitizer.*\n"
                       r"(?:(?!.*(?:==ABORTING|libpdfium)).*\n)*?.*/(?:libs|src|tools)/")


class Broken(Exception):
    """Something that must not happen. The text says what."""


def page_count(pdf):
    """As qpdf sees it: -1 for what cannot be read, None where a password is needed."""
    def ask(question):
        return subprocess.run(["qpdf", question, pdf], capture_output=True, timeout=60, check=False)

    if ask("--requires-password").returncode == 0:
        return None
    return int(ask("--show-npages").stdout or -1)


class Case:
    """One damaged file and what is done with it. `log` receives all that the programs say."""

    def __init__(self, seed, pdfs, folder, key):
        self.random = random.Random(seed)
        self.source = self.random.choice(pdfs)
        self.folder = folder
        self.key = key
        self.log = folder / "log.txt"
        self.pdf = folder / "damaged.pdf"
        data, self.damages = damaged(self.random, self.source)
        self.pdf.write_bytes(data)
        self.steps = []
        self.is_clear = False  # whether qpdf and the program see the same pages

    def run(self):
        """None, or how it broke."""
        try:
            with self.log.open("w") as log:
                self.work_through(log)
                self.sign_and_verify(log)
        except Broken as broken:
            return str(broken)
        return "sanitizer" if OWN_FAULT.search(self.log.read_text(errors="replace")) else None

    def work_through(self, log):
        program = Program(TIME_LIMIT, BUILD.name, log, ENVIRONMENT)
        broken = None
        try:
            self.use(program)
        except Broken as error:
            broken = error
        except (OSError, ValueError):  # the program has gone
            pass
        end = program.end()
        if end or broken:
            raise Broken(end) if end else broken

    def use(self, program):
        def attempt(command, **args):
            self.steps.append(command)
            try:
                return program.call(command, **args)
            except Refused as refusal:
                self.steps[-1] = str(refusal)
                return None

        document = attempt("open_pdf", path=str(self.pdf), opId="fuzz")
        attempt("document_properties", path=str(self.pdf))
        if document:
            self.is_clear = document["pageCount"] == page_count(self.pdf)
            self.use_document(attempt, document["id"], document["pageCount"])
        # An open document can be compressed as well; here the file as it lies there.
        attempt("compress_document", request={"inputPath": str(self.pdf), "level": "medium",
                                              "outputPath": str(self.folder / "compressed.pdf")})
        self.judge("compressed.pdf", document and document["pageCount"])
        # The program lives on with its other documents.
        if not attempt("open_pdf", path=str(ROOT / "tests/fixtures/sample.pdf"), opId="sound"):
            raise Broken("nothing opens any more")

    def use_document(self, attempt, document, count):
        page = self.random.randrange(count) if count else 0

        def on_document(command, **args):
            return attempt(command, documentId=document, **args)

        for index in {0, page}:
            on_document("render_page", index=index, scale=0.5)
        on_document("export_document_text", outputPath=str(self.folder / "text.txt"))
        on_document("extract_pages", indices=[page], outputPath=str(self.folder / "extracted.pdf"))
        self.judge("extracted.pdf", 1)
        attempt("combine_documents", request={
            "pages": [{"sourceId": document, "pageIndex": page, "rotation": 90}] * 2,
            "bookmarks": [{"title": "A", "page": 1, "children": []}],
            "outputPath": str(self.folder / "combined.pdf")})
        self.judge("combined.pdf", 2)
        attempt("apply_annotations", request={
            "documentId": document, "outputPath": str(self.folder / "drawn.pdf"),
            "annotations": [{"kind": "rectangle", "page": page, "color": [0, 0, 255], "opacity": 1,
                             "strokeWidth": 2, "rect": {"page": page, **WHOLE_PAGE}}]})
        self.judge("drawn.pdf", count)
        for change in self.random.sample(CHANGES, CHANGES_OF_A_CASE):
            self.steps.append(change.__name__)
            count += self.change_and_undo(on_document, change, page)
            page = min(page, max(count - 1, 0))
        on_document("save_document", outputPath=str(self.folder / "saved.pdf"))
        self.judge("saved.pdf", count)
        on_document("protect_document", ownerPassword="owner",
                    outputPath=str(self.folder / "protected.pdf"))
        self.judge("protected.pdf", count)
        self.sign_in_program(attempt, document)

    def change_and_undo(self, attempt, change, page):
        """Goes back and forward again as the window does. Answers by how many pages it has grown."""
        def draw():
            return attempt("render_page", index=0, scale=0.3)

        def state():
            return attempt("snapshot_document"), draw()

        before = state()
        if None in before:  # then the window changes nothing, or there is nothing to compare
            return change(attempt, self.random, page) or 0
        grown = change(attempt, self.random, page) or 0
        after = state()
        for name, (contents, picture) in [("undo", before), ("redo", after)]:
            restored = attempt("restore_document_from_bytes", bytes=contents)
            if restored is None or state()[1] != picture:
                raise Broken(f"{name} of {change.__name__} brings something else")
        return grown

    def sign_in_program(self, attempt, document):
        certificate = attempt("load_certificate", path=str(self.key / "key.p12"), password="secret")
        attempt("sign_pdf", request={
            "documentId": document, "certificateId": certificate["id"], "appearance": "visible",
            "rect": {"page": 0, "x": 0.1, "y": 0.1, "width": 0.3, "height": 0.1},
            "outputPath": str(self.folder / "signed-here.pdf"), "embedLtv": False})
        self.judge("signed-here.pdf")

    def sign_and_verify(self, log):
        signed = self.folder / "signed.pdf"
        for command in (["morvel-verify", self.pdf],
                        ["morvel-sign", self.pdf, signed, "--p12", self.key / "key.p12",
                         "--password-file", self.key / "password"],
                        ["morvel-verify", signed]):
            if not command[1].exists():
                continue
            self.steps.append(command[0])
            try:
                status = subprocess.run([BUILD / command[0], *command[1:]], stdout=log, stderr=log,
                                        env=ENVIRONMENT, timeout=TIME_LIMIT, check=False).returncode
            except subprocess.TimeoutExpired:
                raise Broken("hang") from None
            if status not in (0, 1, 2):  # good, refused, not as it was signed
                raise Broken(f"crash ({status})")
        self.judge("signed.pdf")

    def judge(self, name, pages=None):
        """A written file can be read, has all its pages, and no faults that are new. One that
        nothing could be done for is written as it was."""
        written = self.folder / name
        if not written.exists() or written.read_bytes() == self.pdf.read_bytes():
            return
        found = page_count(written)
        if found == -1 and page_count(self.pdf) != -1:
            raise Broken(f"{name} cannot be read")
        # Of some damaged files every program makes something else.
        if self.is_clear and None not in (found, pages) and found != pages:
            raise Broken(f"{name} has {found} pages, not {pages}")
        if damage(self.pdf) == 0 and damage(written) > 0:
            raise Broken(f"{name} is damaged")


def place(broken, steps, log):
    """A name for where it broke, so that one fault is told once."""
    frames = re.search(r"(?:#\d+ .*? )?[^\s]*/(?:libs|src|tools)/(\S+\.(?:cpp|h):\d+)", log)
    command = steps[-1].partition(":")[0]
    name = f"{broken} {command} {frames[1] if frames else ''}"
    return re.sub(r"[^\w.()-]+", "-", name).strip("-")


def keep(case, seed, broken):
    """The folder where it is kept, and whether this place was known."""
    log = case.log.read_text(errors="replace")
    folder = FOUND / place(broken, case.steps, log)
    known = folder.exists()
    folder.mkdir(parents=True, exist_ok=True)
    if not known:
        shutil.copy(case.pdf, folder / f"{seed}.pdf")
        (folder / f"{seed}.txt").write_text(
            f"{broken}\nseed {seed}\nmade of {case.source}\nby {', '.join(case.damages)}\n"
            "steps:\n  " + "\n  ".join(case.steps) + f"\n\n{log[:100_000]}")
    return folder, known


def run_case(seed, pdfs, key, has_hung=False):
    with tempfile.TemporaryDirectory(prefix="orvan-fuzz-") as name:
        case = Case(seed, pdfs, Path(name), key)
        broken = case.run()
        if not broken:
            return False
        if broken == "hang" and not has_hung:  # maybe the machine had too much else to do
            return run_case(seed, pdfs, key, has_hung=True)
        folder, known = keep(case, seed, broken)
        if not known:
            print(f"seed {seed}: {folder.relative_to(ROOT)}", flush=True)
        return True


def make_key(folder):
    (folder / "password").write_text("secret")
    subprocess.run("openssl req -x509 -newkey rsa:2048 -nodes -keyout key.pem -out cert.pem "
                   "-subj /CN=Fuzz -days 30 -addext keyUsage=digitalSignature && "
                   "openssl pkcs12 -export -inkey key.pem -in cert.pem -out key.p12 "
                   "-passout file:password", cwd=folder, shell=True, check=True,
                   stderr=subprocess.DEVNULL)


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("folder", type=Path)
    parser.add_argument("--seconds", type=int, default=600)
    parser.add_argument("--seed", type=int)
    parser.add_argument("-j", "--jobs", type=int, default=os.cpu_count())
    options = parser.parse_args()
    pdfs = sorted(pdf for pdf in options.folder.rglob("*.pdf")
                  if 0 < pdf.stat().st_size <= LARGEST_FILE)
    if not pdfs:
        sys.exit(f"There are no PDF files in {options.folder}.")
    resource.setrlimit(resource.RLIMIT_CORE, (0, 0))

    with tempfile.TemporaryDirectory() as name:
        key = Path(name)
        make_key(key)
        if options.seed is not None:
            sys.exit(run_case(options.seed, pdfs, key))
        end = time.monotonic() + options.seconds

        def work(_):
            done = []
            while time.monotonic() < end:
                done.append(run_case(random.randrange(1 << 48), pdfs, key))
            return done

        with ThreadPoolExecutor(options.jobs) as pool:
            results = [broken for done in pool.map(work, range(options.jobs)) for broken in done]
    print(f"{len(results)} files, {sum(results)} broke something")
    sys.exit(any(results))


if __name__ == "__main__":
    main()
