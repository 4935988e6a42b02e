#!/usr/bin/env python3
"""Tries to change signed PDFs without morvel-verify noticing.

Appends random updates, valid as they stand, to signed files. Where the verdict is that nothing
forbidden was changed, poppler and mupdf draw the pages of both files: if one of them shows a
difference, the file is kept in the folder of findings. Needs qpdf, pdftoppm and mutool.

usage: forge_updates.py [--seconds N] [--seed N] [--findings FOLDER] SIGNED.pdf ...
"""

import argparse
import base64
import copy
import json
import random
import subprocess
import tempfile
import time
from pathlib import Path

from program import ROOT

VERIFY = ROOT / "build" / "morvel-verify"
ODD_VALUES = ["null", "0", "1", "2", "2.0", "1.99995", "--2", "90", "4", "(9000)", "/Off", "true",
              "[0 0 0 0]", "<<>>", "[]"]
KEYS = ["/F", "/V", "/AP", "/AS", "/DA", "/Rotate", "/CropBox", "/MediaBox", "/Contents", "/Parent",
        "/Resources", "/Annots", "/Kids", "/Fields", "/DR", "/T", "/FT", "/Ff", "/OC", "/DSS",
        "/Metadata", "/Extensions", "/NeedAppearances", "/OpenAction", "/K", "/Subtype", "/Rect"]


def run(*command):
    return subprocess.run([str(word) for word in command], capture_output=True, timeout=60,
                          check=False).stdout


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
        if value.startswith("u:"):
            return f"<FEFF{value[2:].encode('utf-16-be').hex()}>"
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


def append_update(file, changed, data, trailer, root):
    """One update with a plain table."""
    out = bytearray(file)
    rows = b""
    for number in sorted(changed):
        rows += b"%d 1\n%010d 00000 n \n" % (number, len(out))
        value = changed[number]
        if number in data and isinstance(value, dict):
            value["/Length"] = len(data[number])
            body = text_of(value).encode() + b"\nstream\n" + data[number] + b"\nendstream"
        else:
            body = text_of(value).encode()
        out += b"%d 0 obj\n%s\nendobj\n" % (number, body)
    entries = {key: trailer[key] for key in ("/ID", "/Info", "/Encrypt") if key in trailer}
    entries |= {"/Root": root, "/Size": max(int(trailer["/Size"]), *(n + 1 for n in changed)),
                "/Prev": int(file[file.rindex(b"startxref") + 9:].split()[0])}
    start = len(out)
    out += b"xref\n" + rows + b"trailer\n" + text_of(entries).encode()
    return bytes(out + b"\nstartxref\n%d\n%%%%EOF\n" % start)


def is_calm(path):
    signatures = json.loads(run(VERIFY, "--json", path)).get("signatures", [])
    return bool(signatures) and signatures[0]["status"].startswith("VALID") and \
        not signatures[0]["modified_after_signing"] and \
        "could not be checked" not in signatures[0]["summary"]


def pictures(path, folder):
    for old in folder.glob("*.p?m"):
        old.unlink()
    run("pdftoppm", "-r", 40, "-l", 5, path, folder / "poppler")
    run("mutool", "draw", "-q", "-r", 40, "-o", folder / "mupdf%d.ppm", path, "1-5")
    return {page.name: page.read_bytes() for page in folder.glob("*.p?m")}


def main():
    parser = argparse.ArgumentParser(description=__doc__.splitlines()[0])
    parser.add_argument("files", nargs="+", type=Path)
    parser.add_argument("--seconds", type=float, default=60)
    parser.add_argument("--seed", type=int, default=1)
    parser.add_argument("--findings", type=Path, default=Path("findings"))
    options = parser.parse_args()
    dice = random.Random(options.seed)
    tried = calm = found = 0
    known = {}
    end = time.time() + options.seconds
    with tempfile.TemporaryDirectory() as name:
        folder = Path(name)
        while time.time() < end:
            path = dice.choice(options.files)
            if path not in known:
                try:
                    known[path] = (*read_objects(path), pictures(path, folder))
                except ValueError:  # a password, or damage that qpdf cannot mend
                    options.files.remove(path)
                    continue
            values, data, trailer, before = known[path]
            changed, root = change_at_random(values, dice), trailer["/Root"]
            if dice.random() < 0.3:  # the catalog moves, maybe to a number that is in use
                number = dice.choice([max(values) + 1, *values])
                changed[number] = copy.deepcopy(values[int(root.split()[0])])
                root = f"{number} 0 R"
            forged = folder / "forged.pdf"
            forged.write_bytes(append_update(path.read_bytes(), changed, data, trailer, root))
            tried += 1
            if not is_calm(forged):
                continue
            calm += 1
            # Once more, as a busy machine can stop a viewer.
            if before in (pictures(forged, folder), pictures(forged, folder)):
                continue
            found += 1
            options.findings.mkdir(exist_ok=True)
            kept = options.findings / f"{options.seed}-{tried}-{path.name[-60:]}"
            kept.write_bytes(forged.read_bytes())
            print(f"{kept}: {', '.join(map(str, changed))}", flush=True)
    print(f"{tried} updates, {calm} called harmless, {found} of these seen on a page")


main()
