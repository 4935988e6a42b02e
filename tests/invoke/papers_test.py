"""Papers of several makers go through the commands that write pages: poppler and qpdf must find all
that had to stay, in its place, and nothing else."""

import base64
import re
import subprocess
import tempfile
import zlib
from concurrent.futures import ThreadPoolExecutor
from pathlib import Path

from protocol_test import ToolCase

FONT = Path(__file__).parents[2] / "third_party/node_modules/dejavu-fonts-ttf/ttf/DejaVuSans.ttf"
ROWS = 120  # of a page's picture
WORDS = ("Ugovor", "Prilog", "Potvrda")


def in_letters(data):
    """As a common Python library writes by default."""
    return base64.a85encode(zlib.compress(data)) + b"~>", "/Filter[/ASCII85Decode/FlateDecode]"


def packed(data):
    return zlib.compress(data), "/Filter/FlateDecode"


def write_pdf(path, objects):
    file, places = b"%PDF-1.7\n", []
    for number, content in enumerate(objects, 1):
        places.append(len(file))
        file += b"%d 0 obj\n%s\nendobj\n" % (number, content)
    table = "".join(f"{place:010} 00000 n \n" for place in places)
    path.write_bytes(file + f"xref\n0 {len(objects) + 1}\n0000000000 65535 f \n{table}trailer\n"
                     f"<</Root 1 0 R/Size {len(objects) + 1}>>\nstartxref\n{len(file)}\n%%EOF\n"
                     .encode())


def write_paper(path, stored, lists="own", tagged=False):
    """Three pages, each with two words in a whole font and a picture of its own. They name what they
    draw in lists of their `own`, or `all` things of the file, or have one list from `above`."""
    objects = [b""] * 4

    def add(content):
        objects.append(content.encode() if isinstance(content, str) else content)
        return f"{len(objects)} 0 R"

    def add_stream(data, entries=""):
        data, filters = stored(data)
        return add(f"<</Length {len(data)}{filters}{entries}>>stream\n".encode() + data
                   + b"\nendstream")

    # The font's letters stand in the order of ASCII, from the blank on. All on one line, as some
    # programs write it.
    texts = add_stream(b"/CIDInit/ProcSet findresource begin 12 dict begin begincmap/CMapName/T def "
                       b"1 begincodespacerange<0000><FFFF>endcodespacerange "
                       b"1 beginbfrange<0003><0061><0020>endbfrange endcmap end end")
    program = add_stream(FONT.read_bytes())
    described = add("<</Type/FontDescriptor/FontName/Sans/Flags 32/FontBBox[0 -200 1000 900]"
                    f"/ItalicAngle 0/Ascent 900/Descent -200/StemV 80/FontFile2 {program}>>")
    letters = add("<</Type/Font/Subtype/CIDFontType2/BaseFont/Sans/DW 640/CIDSystemInfo<<"
                  f"/Registry(Adobe)/Ordering(Identity)/Supplement 0>>/FontDescriptor {described}>>")
    font = add("<</Type/Font/Subtype/Type0/BaseFont/Sans/Encoding/Identity-H"
               f"/DescendantFonts[{letters}]/ToUnicode {texts}>>")
    pictures = [add_stream(bytes([80 * shade] * 64), "/Type/XObject/Subtype/Image/Width 8/Height 8"
                           "/ColorSpace/DeviceGray/BitsPerComponent 8") for shade in range(3)]
    everything = "".join(f"/P{number} {picture}" for number, picture in enumerate(pictures))
    pages, parts = [], []
    for number, word in enumerate(WORDS):
        text = f"{word} {path.stem}"
        codes = "".join(f"{ord(letter) - 29:04X}" for letter in text)
        drawn = f"BT /F 20 Tf 50 700 Td <{codes}> Tj ET"
        if tagged:
            drawn = f"/Heading <</MCID 0>> BDC {drawn} EMC"
        content = add_stream(f"{drawn} q 99 0 0 99 50 {400 - 90 * number} cm /P{number} Do Q"
                             .encode())
        named = everything if lists != "own" else f"/P{number} {pictures[number]}"
        resources = f"/Resources<</Font<</F {font}>>/XObject<<{named}>>>>"
        objects[2] = resources.encode() if lists == "above" else b""
        pages.append(add(f"<</Type/Page/Parent 2 0 R/Contents {content}/StructParents {number}"
                         f"{'' if lists == 'above' else resources}>>"))
        parts.append(add(f"<</Type/StructElem/S/Heading/P 3 0 R/Pg {pages[-1]}/K 0>>"))
    objects[0] = b"<</Type/Catalog/Pages 2 0 R%s>>" % (
        b"/StructTreeRoot 3 0 R/MarkInfo<</Marked true>>/Lang(sr)" if tagged else b"")
    objects[1] = (f"<</Type/Pages/Count 3/MediaBox[0 0 595 842]/Kids[{' '.join(pages)}]"
                  f"{objects[2].decode()}>>").encode()
    listed = "".join(f"{number}[{part}]" for number, part in enumerate(parts))
    objects[2] = (f"<</Type/StructTreeRoot/K[{' '.join(parts)}]/RoleMap<</Heading/H1>>"
                  f"/ParentTree<</Nums[{listed}]>>>>").encode()
    objects[3] = b"null"
    write_pdf(path, objects)


def write_office_paper(path):
    text = "".join(f"<p style='page-break-before: always'>{word} {path.stem}</p>" for word in WORDS)
    source = path.with_suffix(".html")
    source.write_text(f"<html><body>{text}</body></html>")
    subprocess.run(["soffice", f"-env:UserInstallation=file://{path.parent}/profile", "--headless",
                    "--convert-to", "pdf:writer_web_pdf_Export", "--outdir", path.parent, source],
                   check=True, capture_output=True)


def output_of(*command):
    return subprocess.run(command, check=True, capture_output=True).stdout


def read(path):
    """The words and the picture of each page."""
    output_of("qpdf", "--check", path)
    words = output_of("pdftotext", path, "-").decode().split("\f")[:-1]
    size = ROWS * ROWS
    drawn = output_of("pdftoppm", "-gray", "-scale-to-x", str(ROWS), "-scale-to-y", str(ROWS), path)
    start = len(drawn) // len(words) - size
    return [(" ".join(text.split()), drawn[at:at + size])
            for text, at in zip(words, range(start, len(drawn), start + size))]


def read_out(path):
    """The tagged paper's words in the order in which screen readers say them."""
    return re.findall('"(.* tagged)"', output_of("pdfinfo", "-struct-text", path).decode())


def look_alike(one, other):
    return sum(abs(a - b) > 64 for a, b in zip(one, other, strict=True)) < 4


class Papers(ToolCase):
    def write_papers(self, pool):
        """Their paths, each when it is there."""
        names = "letters", "lists", "tagged", "above", "office"
        letters, lists, tagged, above, office = (self.folder / f"{name}.pdf" for name in names)
        being_written = pool.submit(write_office_paper, office)  # takes the longest
        write_paper(letters, in_letters)
        yield letters
        write_paper(lists, packed, lists="all")
        yield lists
        write_paper(tagged, packed, tagged=True)
        yield tagged
        write_paper(above, packed, lists="above")
        output_of("qpdf", "--object-streams=generate", "--replace-input", above)
        yield above
        being_written.result()
        yield office

    def do(self, command, **args):
        answer = self.ask(command, **args)
        self.assertIn("ok", answer, command)
        return answer["ok"]

    def check(self, path, found, expected):
        with self.subTest(path.relative_to(self.folder)):
            self.assertEqual([words for words, _ in found], [words for words, _ in expected])
            self.assertEqual(read_out(path), [words for words, _ in expected
                                              if words.endswith(" tagged")])
            for (words, new), (_, old) in zip(found, expected):
                self.assertTrue(look_alike(new, old), f"{words} looks different")

    def changes(self, pages, other, other_pages):
        """What is done to an open document, and the pages that it has then."""
        first, second, third = pages
        yield "delete", [("delete_pages", {"indices": [1]})], [first, third]
        yield "move", [("move_pages", {"newOrder": [1, 2, 0]})], [second, third, first]
        yield "duplicate", [("duplicate_pages", {"indices": [0]})], [first, first, second, third]
        yield ("insert", [("insert_pages_from_file", {"atIndex": 1, "path": other})],
               [first, *other_pages, second, third])
        yield ("replace", [("replace_pages", {"start": 1, "count": 1, "path": other})],
               [first, *other_pages, third])
        yield ("turn", [("rotate_pages", {"indices": [0], "delta": delta}) for delta in (90, -90)],
               pages)
        footer = {"footerCenter": "{page}", "fontSize": 10, "marginPts": 36, "pages": [0, 1],
                  "color": {"r": 0, "g": 0, "b": 0, "a": 255}, "startNumber": 1}
        yield ("number", [("apply_header_footer", {"spec": footer}), ("remove_header_footer", {})],
               pages)

    def write_others(self, paper, document, pages, other, other_pages):
        """All that writes files of its own: these, and the pages that each must have."""
        folder = paper.with_suffix("")
        for level in "light", "strong":
            self.do("compress_document", request={"inputPath": str(paper), "level": level,
                                                  "outputPath": str(folder / level)})
            yield folder / level, pages
        self.do("extract_pages", documentId=document, indices=[1],
                outputPath=str(folder / "extracted"))
        yield folder / "extracted", pages[1:2]
        parts = self.do("split_document", documentId=document, mode={"kind": "everyN", "value": 1},
                        outputDir=str(folder), baseName="part")
        for part, page in zip(parts, pages, strict=True):
            yield Path(part), [page]
        sources = [self.do("combine_add_source", path=str(path)) for path in (paper, other)]
        self.do("combine_documents", request={
            "outputPath": str(folder / "combined"), "bookmarks": [],
            "pages": [{"sourceId": source["sourceId"], "pageIndex": index, "rotation": 0}
                      for source in sources for index in range(source["pageCount"])]})
        yield folder / "combined", pages + other_pages
        self.do("protect_document", documentId=document, userPassword="u", ownerPassword="o",
                outputPath=str(folder / "protected"))
        self.do("unlock_document", inputPath=str(folder / "protected"), password="o",
                outputPath=str(folder / "unlocked"))
        yield folder / "unlocked", pages

    def write_changed(self, paper, document, pages, other, other_pages):
        """The same for changes of an open document, each of which is undone."""
        for what, steps, expected in self.changes(pages, str(other), other_pages):
            before = self.do("snapshot_document", documentId=document)
            for command, args in steps:
                self.do(command, documentId=document, **args)
            saved = paper.with_suffix("") / what
            self.do("save_document", documentId=document, outputPath=str(saved))
            yield saved, expected
            self.do("restore_document_from_bytes", documentId=document, bytes=before)

    def test_keep_what_they_hold(self):
        readings = []
        with tempfile.TemporaryDirectory() as folder, ThreadPoolExecutor() as pool:
            self.folder = Path(folder)
            other = Path(__file__).parent.parent / "fixtures/sample.pdf"
            other_pages = read(other)
            for paper in self.write_papers(pool):
                pages = read(paper)
                self.assertEqual([words for words, _ in pages],
                                 [f"{word} {paper.stem}" for word in WORDS])
                paper.with_suffix("").mkdir()
                document = self.do("open_pdf", path=str(paper), opId="")["id"]
                for write in self.write_others, self.write_changed:
                    for path, expected in write(paper, document, pages, other, other_pages):
                        readings.append((path, pool.submit(read, path), expected))
                other, other_pages = paper, pages
            for path, reading, expected in readings:
                self.check(path, reading.result(), expected)
        self.finish()
