#!/usr/bin/env python3
"""Tries to change signed PDFs without morvel-verify noticing.

Appends random updates to signed files, and to papers that were prepared before signing; some are
written as no program writes. Where the verdict is that nothing forbidden was changed, this program,
poppler, mupdf and Ghostscript draw the pages of both files: if one of them shows a difference, the
file is kept in the folder of findings. In every third try a stranger signs as well, with a box of
random content on the first page: there it counts when one of them no longer shows what was printed.
Needs qpdf and openssl; a renderer that is missing is named and left out.

usage: forge_updates.py [--seconds N] [--seed N] [--findings FOLDER] SIGNED.pdf ...
"""

import argparse
import base64
import copy
import json
import operator
import random
import shutil
import subprocess
import tempfile
import time
from pathlib import Path

from odd_writing import FONT, OTHER_FONT, prepared_objects, written_oddly
from program import ROOT, Program, Refused

VERIFY = ROOT / "build" / "morvel-verify"
ODD_VALUES = ["null", "0", "1", "2", "2.0", "1.99995", "--2", "90", "4", "(9000)", "/Off", "true",
              "[0 0 0 0]", "<<>>", "[]", "(EUR 150)", FONT.decode(), OTHER_FONT.decode(),
              "<</New 11 0 R/Helv 11 0 R>>", f"<</Font<</New {OTHER_FONT.decode()}>>>>"]
KEYS = ["/F", "/V", "/AP", "/AS", "/DA", "/Rotate", "/CropBox", "/MediaBox", "/Contents", "/Parent",
        "/Resources", "/Annots", "/Kids", "/Fields", "/DR", "/T", "/FT", "/Ff", "/OC", "/DSS",
        "/Metadata", "/Extensions", "/NeedAppearances", "/OpenAction", "/K", "/Subtype", "/Rect",
        "/New", "/Q", "/MK", "/Opt", "/StructParents"]


NUMBERS = ["0", "1", "-1", ".5", "9", "30", "60", "999", "-999", "1e9", ".00001", "100000",
           "2147483648", "0" * 300 + "60"]
# What looks are made of, each with the kinds of its operands, as in "n" for a number.
OPERATIONS = {"q": "", "Q": "", "cm": "nnnnnn", "w": "n", "re": "nnnn", "m": "nn", "l": "nn",
              "c": "nnnnnn", "f": "", "S": "", "B": "", "n": "", "W": "", "g": "n", "G": "n",
              "rg": "nnn", "BT": "", "ET": "", "Tf": "Fn", "Td": "nn", "Tm": "nnnnnn", "Tr": "n",
              "Tz": "n", "Tj": "s", "gs": "E", "Do": "X", "sh": "P", "scn": "nn", "BX": ""}
PAINT = ["1 g 0 0 200 60 re f", "1 g -999 -999 2999 2999 re f 0 g BT /F1 20 Tf 2 5 Td (900) Tj ET",
         "1 G 99 w 0 9 m 200 9 l S", "1 g BT /F1 99 Tf 0 0 Td (MMM) Tj ET"]


def run(*command):
    """What it prints; nothing when it is missing or stuck."""
    try:
        return subprocess.run([str(word) for word in command], capture_output=True, timeout=60,
                              check=False).stdout
    except (OSError, subprocess.TimeoutExpired):
        return b""


class Written(str):
    """A value that stands in the file as it is."""


def text_of(value):
    if isinstance(value, Written):
        return value
    if isinstance(value, dict):
        return "<<" + "".join(f"{key} {text_of(part)}" for key, part in value.items()) + ">>"
    if isinstance(value, list):
        return "[" + " ".join(map(text_of, value)) + "]"
    if isinstance(value, str):
        if value.startswith("u:"):  # mostly written in single bytes, which must stay the same
            text = value[2:]
            return f"<{text.encode().hex()}>" if text.isascii() else \
                f"<FEFF{text.encode('utf-16-be').hex()}>"
        return f"<{value[2:]}>" if value.startswith("b:") else value.removeprefix("n:")
    return json.dumps(value)


def read_objects(path):
    """The values of all objects by number, and the data of streams."""
    answer = json.loads(run("qpdf", "--json=2", "--json-stream-data=inline",
                            "--decode-level=none", path).decode(errors="replace"))
    values, data = {}, {}
    for name, found in answer["qpdf"][1].items():
        if not name.startswith("obj:") or not name.endswith(" 0 R"):
            continue
        number = int(name[4:].split()[0])
        stream = found.get("stream")
        values[number] = stream["dict"] if stream else found["value"]
        if stream:
            data[number] = base64.b64decode(stream["data"])
    return values, data, answer["qpdf"][1]["trailer"]["value"]


def places_in(value):
    """Every entry as its holder and its key or index."""
    if not isinstance(value, (dict, list)):
        return []
    found = []
    for key in value if isinstance(value, dict) else range(len(value)):
        found += [(value, key), *places_in(value[key])]
    return found


def change_at_random(values, dice):
    """Some objects as they are to be written anew."""
    changed = {}
    any_value = lambda: (f"{dice.choice(list(values))} 0 R" if dice.random() < 0.5
                         else Written(dice.choice(ODD_VALUES)))
    for _ in range(dice.choice([1, 1, 2, 3])):
        if dice.random() < 0.1:  # what nothing but the page's own text may name
            unused = set(range(1, max(values) + 10)) - set(values)
            changed[dice.choice(sorted(unused))] = Written(dice.choice(ODD_VALUES))
            continue
        number = dice.choice(list(values))
        value = changed.setdefault(number, copy.deepcopy(values[number]))
        places = places_in(value)
        if places and dice.random() < 0.7:
            holder, key = dice.choice(places)
            holder[key] = any_value()
        elif isinstance(value, dict):
            value[dice.choice(KEYS)] = any_value()
        elif isinstance(value, list):
            value.insert(dice.randint(0, len(value)), any_value())
        else:
            changed[number] = any_value()
    return changed


def append_update(file, changed, data, trailer, root, dice=None):
    """One update with a plain table. With dice, one of its objects is written oddly, or its table
    takes out an object that readers may miss."""
    odd = dice.choice(list(changed)) if dice else None
    out = bytearray(file)
    head = file.index(b"%PDF-")  # places count from there
    rows = b""
    if dice and dice.random() < 0.3:
        odd = None
        free = dice.choice([number for number in (1, *data, max(changed) + 9) if number not in changed])
        rows = b"%d 1\n0000000000 65535 f \n" % free
    for number in sorted(changed):
        rows += b"%d 1\n%010d 00000 n \n" % (number, len(out) - head)
        value = changed[number]
        if number in data and isinstance(value, dict):
            value["/Length"] = len(data[number])
            body = text_of(value).encode() + b"\nstream\n" + data[number] + b"\nendstream"
        else:
            body = text_of(value).encode()
        if number == odd:
            body = written_oddly(body, dice)
        out += b"%d 0 obj\n%s\nendobj\n" % (number, body)
    entries = {key: trailer[key] for key in ("/ID", "/Info", "/Encrypt") if key in trailer}
    entries |= {"/Root": root, "/Size": max(int(trailer["/Size"]), *(n + 1 for n in changed)),
                "/Prev": int(file[file.rindex(b"startxref") + 9:].split()[0])}
    start = len(out) - head
    out += b"xref\n" + rows + b"trailer\n" + text_of(entries).encode()
    return bytes(out + b"\nstartxref\n%d\n%%%%EOF\n" % start)


def random_content(dice):
    words = []
    for _ in range(dice.randint(0, 6)):
        name, kinds = dice.choice(list(OPERATIONS.items()))
        values = {"n": dice.choice(NUMBERS), "F": "/F1", "s": "(900)", "E": "/E1", "X": "/X1",
                  "P": "/P1"}
        words += [dice.choice(NUMBERS) if kind == "n" else values[kind] for kind in kinds]
        words.append(name)
    at = dice.randint(0, len(words))
    return " ".join([*words[:at], dice.choice(PAINT), *words[at:]])


def signed_by_stranger(file, values, trailer, folder, dice):
    """With a box on the first page; none for a file whose form or pages are kept in another way."""
    catalog = copy.deepcopy(values[int(trailer["/Root"].split()[0])])
    number_of = lambda value: int(str(value).split()[0]) if str(value).endswith(" R") else None
    tree, page = number_of(catalog["/Pages"]), None
    while tree and "/Kids" in values[tree]:
        page = tree = number_of(values[tree]["/Kids"][0])
    form = number_of(catalog.get("/AcroForm"))
    if not page or not form or not isinstance(values[page].get("/Annots", []), list) or \
            not isinstance(values[form].get("/Fields"), list):
        return None
    field = max(values) + 1
    own = f"{field} 0 R"
    box = [dice.randint(20, 300), dice.choice([dice.randint(20, 380), dice.randint(300, 750)])]
    sides = [dice.choice([20, 60, 200, 500]), dice.choice([10, 30, 60, 300])]
    matrix = [dice.choice(NUMBERS) if dice.random() < 0.05 else n for n in "100100"]
    look = {"/Type": "/XObject", "/Subtype": "/Form", "/BBox": [0, 0, 200, 60],
            "/Matrix": list(map(Written, matrix)),
            "/Resources": {"/Font": {"/F1": {"/Type": "/Font", "/Subtype": "/Type1",
                                             "/BaseFont": "/Helvetica"}},
                           "/ExtGState": {"/E1": {dice.choice(["/ca", "/BM", "/LW", "/SMask"]):
                                                  Written(dice.choice(["0", ".5", "/Multiply"]))}},
                           "/XObject": {"/X1": f"{field + 3} 0 R"}}}
    inner = look | {"/Resources": {"/Font": look["/Resources"]["/Font"]}}
    changed = {
        page: values[page] | {"/Annots": [*values[page].get("/Annots", []), own]},
        form: values[form] | {"/Fields": [*values[form]["/Fields"], own]},
        field: {"/Type": "/Annot", "/Subtype": "/Widget", "/FT": "/Sig", "/T": Written("(stranger)"),
                "/Rect": [*box, box[0] + sides[0], box[1] + sides[1]], "/P": f"{page} 0 R",
                "/F": dice.choice([4, 4, 132, 0, 32, 36]), "/V": f"{field + 1} 0 R",
                "/AP": {"/N": f"{field + 2} 0 R"}},
        field + 1: {"/Type": "/Sig", "/Filter": "/Adobe.PPKLite", "/SubFilter":
                    "/adbe.pkcs7.detached", "/ByteRange": Written("[0 " + "_" * 40 + "]"),
                    "/Contents": Written("<" + "0" * 8000 + ">")},
        field + 2: look, field + 3: inner}
    contents = {number: random_content(dice).encode() for number in (field + 2, field + 3)}
    return with_signature(append_update(file, changed, contents, trailer, trailer["/Root"]), folder)


def with_signature(out, folder):
    """Made over the file in its last empty /Contents."""
    begin = out.rindex(b"<" + b"0" * 8000)
    end = begin + 8002
    out = out.replace(b"_" * 40, (b"%d %d %d" % (begin, end, len(out) - end)).ljust(40))
    (folder / "signed").write_bytes(out[:begin] + out[end:])
    value = run("openssl", "cms", "-sign", "-binary", "-in", folder / "signed", "-signer",
                folder / "stranger.crt", "-inkey", folder / "stranger.key", "-outform", "DER").hex()
    return out[:begin + 1] + value.ljust(8000, "0").encode() + out[end - 1:]


def prepared_paper(folder, dice):
    """Signed by somebody who could not see what lies in it."""
    objects = prepared_objects(dice) | {
        8: b"<</Type/Sig/Filter/Adobe.PPKLite/SubFilter/adbe.pkcs7.detached/ByteRange[0 " +
           b"_" * 40 + b"]/Contents<" + b"0" * 8000 + b">>>"}
    front = dice.choice([b"", b"", b"", b"\n" * 500, b"%PDF\n"])
    out, rows = front + b"%PDF-1.7\n", b"0000000000 65535 f \n"
    for number in range(1, max(objects) + 1):
        rows += b"%010d 00000 n \n" % (len(out) - len(front))
        out += b"%d 0 obj\n%s\nendobj\n" % (number, objects[number])
    count, start = max(objects) + 1, len(out) - len(front)
    out += b"xref\n0 %d\n%strailer\n<</Size %d/Root 1 0 R>>\n" % (count, rows, count)
    return with_signature(out + b"startxref\n%d\n%%%%EOF\n" % start, folder)


def shows_all_of(before, after):
    """Whether what was dark on each page still is, but for the edges of letters."""
    for name, picture in before.items():
        now = after.get(name, b"")
        if len(now) != len(picture):
            return False
        if sum(a < 100 and b > 200 for a, b in zip(picture, now)) > 3:
            return False
    return True


def is_calm(path):
    signatures = json.loads(run(VERIFY, "--json", path)).get("signatures", [])
    return bool(signatures) and signatures[0]["status"].startswith("VALID") and \
        not signatures[0]["modified_after_signing"] and \
        "compared with what was signed" not in signatures[0]["summary"] and \
        "touches what stood" not in signatures[0]["summary"]


def draw_here(path, folder):
    program = Program(60)
    picture = folder / "own.png"
    try:
        document = program.call("open_pdf", path=str(path), opId="forged")["id"]
        for index in range(5):
            picture.write_bytes(base64.b64decode(
                program.call("render_page", documentId=document, index=index, scale=0.6)))
            run("mutool", "draw", "-q", "-o", folder / f"this program{index}.ppm", picture)
    except (Refused, OSError, ValueError):  # there are no more pages
        pass
    program.end()


def pictures(path, folder):
    """Of the first pages, for each renderer."""
    for old in folder.glob("*.p?m"):
        old.unlink()
    draw_here(path, folder)
    run("pdftoppm", "-r", 40, "-l", 5, path, folder / "poppler")
    run("mutool", "draw", "-q", "-r", 40, "-o", folder / "mupdf%d.ppm", path, "1-5")
    run("gs", "-q", "-dSAFER", "-dNOPAUSE", "-dBATCH", "-sDEVICE=ppmraw", "-r40", "-dLastPage=5",
        "-o", folder / "ghostscript%d.ppm", path)
    return {name: {page.name: page.read_bytes() for page in folder.glob(f"{name}*.p?m")}
            for name in ("this program", "poppler", "mupdf", "ghostscript")}


class Tries:
    """Signed files, and what random updates do to them."""

    def __init__(self, files, folder, dice):
        self.files, self.folder, self.dice, self.known = list(files), folder, dice, {}

    def choose(self):
        """A signed file with its objects and its pictures; none for one that cannot be read."""
        dice = self.dice
        if not self.files or dice.random() < 0.5:
            path = self.folder / f"prepared{dice.randint(1, 40)}.pdf"
            if not path.exists():
                path.write_bytes(prepared_paper(self.folder, dice))
        else:
            path = dice.choice(self.files)
        if path not in self.known:
            try:
                self.known[path] = (*read_objects(path), pictures(path, self.folder))
            except ValueError:  # a password, or damage that qpdf cannot mend
                self.files.remove(path)
                return None
        return path

    def forge(self, path):
        """The changed file, and how to tell whether its pages are still right."""
        dice, (values, data, trailer, _) = self.dice, self.known[path]
        file = path.read_bytes()
        stranger = dice.random() < 0.33 and signed_by_stranger(file, values, trailer, self.folder, dice)
        if stranger:
            return stranger, shows_all_of
        changed, root = change_at_random(values, dice), trailer["/Root"]
        if dice.random() < 0.2:  # the catalog moves, maybe to a number that is in use
            number = dice.choice([max(values) + 1, *values])
            changed[number] = copy.deepcopy(values[int(root.split()[0])])
            root = f"{number} 0 R"
        odd = dice if dice.random() < 0.4 else None
        return append_update(file, changed, data, trailer, root, odd), operator.eq

    def renderers_that_differ(self, path, forged, is_same):
        """Asks twice, as a busy machine can stop a viewer."""
        before, found = self.known[path][3], []
        for _ in range(2):
            after = pictures(forged, self.folder)
            found = [name for name in before if not is_same(before[name], after[name])]
            if not found:
                break
        return found


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("files", nargs="*", type=Path)
    parser.add_argument("--seconds", type=float, default=60)
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--findings", type=Path, default=Path("findings"))
    options = parser.parse_args()
    for renderer in ("pdftoppm", "mutool", "gs"):
        if not shutil.which(renderer):
            print(f"{renderer} is not installed: what it shows is not looked at")
    tried = calm = found = 0
    end = time.time() + options.seconds
    with tempfile.TemporaryDirectory() as name:
        folder = Path(name)
        run("openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=Stranger",
            "-keyout", folder / "stranger.key", "-out", folder / "stranger.crt")
        tries = Tries(options.files, folder, random.Random(options.seed))
        forged = folder / "forged.pdf"
        while time.time() < end:
            path = tries.choose()
            if not path:
                continue
            changed, is_same = tries.forge(path)
            forged.write_bytes(changed)
            tried += 1
            if not is_calm(forged):
                continue
            calm += 1
            renderers = tries.renderers_that_differ(path, forged, is_same)
            if not renderers:
                continue
            found += 1
            options.findings.mkdir(exist_ok=True)
            kept = options.findings / f"{options.seed}-{tried}-{path.name[-60:]}"
            kept.write_bytes(changed)
            print(f"{kept}: seen in {', '.join(renderers)}", flush=True)
    print(f"{tried} updates, {calm} called harmless, {found} of these seen on a page")


main()
