"""Everything that a PDF keeps, decoded by qpdf, as somebody sees it who hunts for a word in it."""

import hashlib
import json
import re
import subprocess
import tempfile
from functools import cached_property
from pathlib import Path

REFERENCE = re.compile(r"(\d+) (\d+) R")
# What these lead to says nothing about the drawing of one page: fonts, profiles and the like, and
# what a document says about itself and its other pages.
TOOLS = {"/FontFile", "/FontFile2", "/FontFile3", "/ToUnicode", "/Encoding", "/ColorSpace",
         "/CIDToGIDMap", "/CIDSet", "/DestOutputProfile", "/Function", "/TR", "/TR2", "/BG", "/UCR",
         "/HT", "/FontDescriptor"}
ELSEWHERE = {"/Info", "/Outlines", "/Names", "/Dests", "/Fields", "/OCProperties", "/Annots",
             "/Encrypt", "/ID", "/PageLabels", "/DA", "/DR", "/Collection", "/Threads"}
WAYS_BACK = {"/Parent", "/P", "/Pg", "/Prev", "/StructTreeRoot", "/Dest", "/D", "/B"}
# The operators of a content stream that end a path, and that move the pen between two letters.
PAINTING = {b"S", b"s", b"f", b"F", b"f*", b"B", b"B*", b"b", b"b*", b"n"}
MOVES = {b"Td", b"TD", b"Tm", b"T*"}
# Strings may hold pairs of brackets, also within each other.
STRING = rb"\((?:[^()\\]|\\.)*\)"
for _ in range(4):
    STRING = rb"\((?:[^()\\]|\\.|" + STRING + rb")*\)"
TOKEN = re.compile(STRING + rb"|<(?!<)[0-9A-Fa-f\s]*>|[\[\]]"
                   rb"|[-+.\d]+|[A-Za-z'\"*][\w*]*|/[^\s/<>\[\]()]+", re.S)


MASKS = {"/Mask", "/SMask", "/Alternates"}
FONT_PROGRAMS = {"/Type1C", "/CIDFontType0C", "/OpenType"}
SHOWN = re.compile(rb"\[(?:[^()\]]|\((?:[^()\\]|\\.)*\))*\]\s*TJ"
                   rb"|\((?:[^()\\]|\\.)*\)\s*(?:Tj|'|\")|/[^\s/<>\[\]()]+", re.S)
NAME_OF_TAG = re.compile(rb"</?[\w-]+:[\w-]+")  # in what pictures tell of themselves


class Contents:
    """The objects of a file by their numbers. Its streams are files below a temporary folder."""

    def __init__(self, pdf):
        self.folder = tempfile.TemporaryDirectory()
        target = Path(self.folder.name) / "objects.json"
        subprocess.run(["qpdf", "--json-output", "--decode-level=generalized",
                        "--json-stream-data=file", f"--json-stream-prefix={target.parent}/data",
                        pdf, target], stderr=subprocess.DEVNULL, timeout=60, check=False)
        read = json.loads(target.read_text(errors="replace"))["qpdf"][1]
        self.trailer = read.pop("trailer", {}).get("value", {})
        self.objects = {int(name[4:].split()[0]): entry for name, entry in read.items()}

    def __enter__(self):
        return self

    def __exit__(self, *_):
        self.folder.cleanup()

    def value(self, number):
        entry = self.objects.get(number, {})
        return entry["stream"]["dict"] if "stream" in entry else entry.get("value")

    def resolved(self, value):
        found = REFERENCE.fullmatch(value) if isinstance(value, str) else None
        return self.value(int(found[1])) if found else value

    def data(self, number):
        """None for what is no stream."""
        stream = self.objects.get(number, {}).get("stream")
        return Path(stream["datafile"]).read_bytes() if stream and "datafile" in stream else None

    def reachable(self, start, passed_over):
        """The numbers of all objects that `start` leads to, but for ways through these keys."""
        found, waiting = set(), [start]
        while waiting:
            value = waiting.pop()
            if isinstance(value, dict):
                waiting += [item for key, item in value.items() if key not in passed_over]
            elif isinstance(value, list):
                waiting += value
            elif isinstance(value, str) and (reference := REFERENCE.fullmatch(value)):
                number = int(reference[1])
                if number not in found:
                    found.add(number)
                    waiting.append(self.value(number))
        return found

    @cached_property
    def pages(self):
        """The numbers of the pages, in order."""
        pages, seen = [], set()
        waiting = [self.resolved(self.trailer.get("/Root", {})).get("/Pages")]
        while waiting:
            reference = REFERENCE.fullmatch(str(waiting.pop()))
            if not reference or int(reference[1]) in seen:
                continue
            seen.add(int(reference[1]))
            node = self.value(int(reference[1]))
            if not isinstance(node, dict):
                continue
            kids = self.resolved(node.get("/Kids"))
            if isinstance(kids, list):
                waiting += reversed(kids)
            else:
                pages.append(int(reference[1]))
        return pages

    def streams_of_page_alone(self, index):
        """The digests of what only this page draws, or holds besides. Profiles of colours are none
        of it."""
        page = self.pages[index]
        mine = self.reachable(self.value(page), TOOLS | WAYS_BACK | {"/Annots"})
        rest = {"trailer": self.trailer, "pages": [f"{other} 0 R" for other in self.pages
                                                  if other != page]}
        others = self.reachable(rest, WAYS_BACK | {"/Kids"})
        known = {self.digest(number) for number in others if self.data(number)}
        return {self.digest(number) for number in mine - others
                if len(data := self.data(number) or b"") > 20 and data[36:40] != b"acsp"} - known

    def is_drawn(self, number):
        """Whether a page has the stream as its content, or a content calls it by a name; or
        something that is drawn has it as a note, not as a mask."""
        waiting, seen = [number], set()
        while waiting:
            one = waiting.pop()
            if one in seen:
                continue
            seen.add(one)
            names = set()
            for holder in self.objects:
                keys = {key for key, value in entries(self.value(holder))
                        if f"{one} 0 R" in (value if isinstance(value, list) else [value])}
                names |= keys
                if keys - MASKS and self.data(holder) is not None:
                    waiting.append(holder)
            if "/Contents" in names or self.is_called(names):
                return True
        return False

    def is_plain(self, number):
        """Whether it draws one shape at most, as masks do that let everything through."""
        drawn = {number} | self.reachable(self.value(number), TOOLS | WAYS_BACK)
        tokens = [token for one in drawn for token in TOKEN.findall(self.data(one) or b"")]
        has_image = any(("/Subtype", "/Image") in entries(self.value(one)) for one in drawn)
        shapes = sum(token in PAINTING - {b"n"} for token in tokens)
        return not has_image and shapes <= 1 and not {b"Tj", b"TJ", b"BI", b"sh"} & set(tokens)

    def has_marks(self):
        """Whether another program has marked something that is to be blacked out."""
        return any(("/Subtype", "/Redact") in entries(self.value(one)) for one in self.objects)

    def is_called(self, names):
        calls = [re.compile(re.escape(name.encode()) + rb"(?![^\s/<>\[\]()])") for name in names]
        return any(call.search(self.data(one) or b"") for one in self.objects for call in calls)

    def has_paths_in_texts(self, index):
        """Which is not allowed, and poppler puts the next letters where such a path ends."""
        contents = self.value(self.pages[index]).get("/Contents")
        streams = self.resolved(contents) if isinstance(self.resolved(contents), list) else [contents]
        data = b"\n".join(self.data(int(one.split()[0])) or b"" for one in streams)
        in_text = False
        for token in TOKEN.findall(data):
            if token in (b"BT", b"ET"):
                in_text = token == b"BT"
            elif in_text and token in PAINTING:
                return True
        return False

    def without_last_content(self, index, pdf, target):
        """Writes a copy of the file in which a page lacks what was painted last."""
        page = self.value(self.pages[index])
        self.change_page(index, {"/Contents": self.resolved(page["/Contents"])[:-1]}, pdf, target)

    def without_annotations(self, index, pdf, target):
        self.change_page(index, {"/Annots": []}, pdf, target)

    def change_page(self, index, entries, pdf, target):
        number = self.pages[index]
        change = {"qpdf": [{"jsonversion": 2, "pdfversion": "2.0"},
                           {f"obj:{number} 0 R": {"value": self.value(number) | entries}}]}
        update = Path(self.folder.name) / "update.json"
        update.write_text(json.dumps(change))
        subprocess.run(["qpdf", f"--update-from-json={update}", pdf, target],
                       stderr=subprocess.DEVNULL, timeout=60, check=False)

    def digest(self, number):
        return hashlib.sha256(self.data(number)).hexdigest()

    def digests(self):
        return {self.digest(number): number for number in self.objects
                if self.data(number) is not None}

    def places_of(self, word):
        """The objects that spell the word, in strings or in decoded data."""
        catalog = self.resolved(self.trailer.get("/Root", {}))
        elsewhere = self.reachable([self.trailer.get("/Info"), catalog.get("/Metadata")], set())
        starts = [item for number in self.objects for key, item in entries(self.value(number))
                  if key in ELSEWHERE | TOOLS]
        elsewhere |= self.reachable(starts, WAYS_BACK | {"/XFA"})
        elsewhere |= {number for number in self.objects if self.holds_only_used_objects(number)}
        elsewhere |= {number for number in self.objects  # fields that their form does not list
                      if isinstance(self.value(number), dict) and "/FT" in self.value(number)}
        spellings = spellings_of(word)
        return [number for number in self.objects if number not in elsewhere
                and (spells(self.value(number), word)
                     or any(one in self.unseen_data(number) for one in spellings))]

    def holds_only_used_objects(self, number):
        """Whether this is a stream of objects, each of which is looked at by itself."""
        told = self.value(number)
        if not isinstance(told, dict) or told.get("/Type") != "/ObjStm":
            return False
        numbers = (self.data(number) or b"")[:self.resolved(told["/First"])].split()[::2]
        return all(int(one) in self.objects for one in numbers)

    def unseen_data(self, number):
        """Data in lower case, without what it shows as text, which others read on the pages, and
        without the names in between."""
        data = NAME_OF_TAG.sub(b"", self.data(number) or b"")
        return (SHOWN.sub(b"", data) if b"BT" in data else data).lower()

    def longest_walk(self, known=frozenset()):
        """How often the pen moves at most without a letter in between, in streams not `known`."""
        longest = 0
        for number in self.objects:
            data = self.data(number)
            if not data or b"BT" not in data:
                continue
            told = self.value(number)
            is_content = ("/Length1" not in told and told.get("/Type") != "/ObjStm"
                          and told.get("/Subtype") not in FONT_PROGRAMS | {"/Image"})
            if is_content and self.digest(number) not in known:
                longest = max(longest, count_moves(data))
        return longest


def entries(value):
    """All keys with what they have, also of dictionaries within the value."""
    waiting = [value]
    while waiting:
        one = waiting.pop()
        if isinstance(one, dict):
            yield from one.items()
            waiting += one.values()
        elif isinstance(one, list):
            waiting += one


def spells(value, word):
    waiting = [value]
    while waiting:
        one = waiting.pop()
        if isinstance(one, dict):
            waiting += [item for key, item in one.items() if key not in ELSEWHERE | TOOLS]
        elif isinstance(one, list):
            waiting += one
        elif isinstance(one, str) and one[:2] in ("u:", "b:"):
            text = one[2:] if one[0] == "u" else bytes.fromhex(one[2:]).decode("latin-1")
            if word.lower() in text.lower():
                return True
    return False


def spellings_of(word):
    """In the bytes of a stream: plain, as UTF-16, and both in hexadecimal digits."""
    lower = word.lower()
    plain = [lower.encode(), lower.encode("utf-16-be")]
    mixed = [word.encode(), word.encode("utf-16-be")]
    return set(plain + [one.hex().encode() for one in mixed])


def count_moves(content):
    """The longest row of movements between two letters."""
    longest = row = 0
    in_array = False
    for token in TOKEN.findall(content):
        if token[:1] in b"(<" and len(token) > 2:
            row = 0
        elif token in (b"[", b"]"):
            in_array = token == b"["
        elif token in MOVES or (in_array and token[:1] in b"-+.0123456789"):
            row += 1
            longest = max(longest, row)
        elif token in (b"ET", b"cm", b"Do", b"d", b"d0", b"d1"):
            row = 0
    return longest
