"""PDFs of a few kilobytes that keep whoever reads or draws them busy for ever, or fill the memory.
FILES names a function for each, which answers the file's bytes."""

import zlib

TEXT = b"BT /F1 24 Tf 72 700 Td (One word here) Tj ET "
FONT = b"/F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>"
FORM = b"/Type/XObject/Subtype/Form/BBox[0 0 600 700]"
PATTERN = b"/Type/Pattern/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 10 10]/XStep 10/YStep 10"
GROUP = FORM + b"/Group<</S/Transparency>>"
PAINT = b"/Pattern cs /X scn 0 0 500 500 re f "


def stream(data, entries=b""):
    return b"<<%s/Length %d>>stream\n%s\nendstream" % (entries, len(data), data)


def packed(data, entries=b""):
    return stream(zlib.compress(data, 9), entries + b"/Filter/FlateDecode")


def written(objects, first=1):
    """The file of these objects, from number `first` on, up to its table, and where each begins."""
    data = b"%PDF-1.7\n"
    places = []
    for number, text in enumerate(objects, first):
        places.append(len(data))
        data += b"%d 0 obj\n%s\nendobj\n" % (number, text)
    return data, places


def whole(objects):
    data, places = written(objects)
    rows = b"".join(b"%010d 00000 n \n" % place for place in places)
    return data + (b"xref\n0 %d\n0000000000 65535 f \n%strailer\n<</Size %d/Root 1 0 R>>\nstartxref\n"
                   b"%d\n%%%%EOF\n" % (len(places) + 1, rows, len(places) + 1, len(data)))


def page(content, resources, more=(), entries=b"", fonts=FONT):
    """One page; `more` begins with object 5."""
    return whole([b"<</Type/Catalog/Pages 2 0 R>>", b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
                  b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]/Contents 4 0 R"
                  b"/Resources<</Font<<%s>>%s>>%s>>" % (fonts, resources, entries), content, *more])


def nested(kind, listed, use, times=10, depth=9, innermost=b"0 0 9 9 re f"):
    """Objects 5 and up: each uses the next one so many times."""
    return [*(stream(use * times, kind + b"/Resources<<" + listed % number + b">>")
              for number in range(6, 6 + depth)), stream(innermost, kind)]


FORMS = b"/XObject<</X %d 0 R>>"
PATTERNS = b"/Pattern<</X %d 0 R>>"
MASKS = b"/ExtGState<</X<</SMask<</S/Luminosity/G %d 0 R>>>>>>"


def forms():
    return page(stream(TEXT + b"/X Do"), FORMS % 5, nested(FORM, FORMS, b"/X Do "))


def forms_in_themselves():
    form = stream(b"/X Do /X Do", FORM + b"/Resources<<" + FORMS % 5 + b">>")
    return page(stream(TEXT + b"/X Do"), FORMS % 5, [form])


def patterns():
    return page(stream(TEXT + PAINT), PATTERNS % 5, nested(PATTERN, PATTERNS, PAINT))


def pattern_in_itself():
    pattern = stream(PAINT + TEXT, PATTERN + b"/Resources<<" + PATTERNS % 5 + b"/Font<<" + FONT + b">>>>")
    return page(stream(TEXT + PAINT), PATTERNS % 5, [pattern])


def masks():
    return page(stream(TEXT + b"/X gs 0 0 600 700 re f"), MASKS % 5,
                nested(GROUP, MASKS, b"/X gs 0 0 9 9 re f ", times=8))


def mask_in_itself():
    mask = stream(b"/X gs 0 0 9 9 re f " * 8, GROUP + b"/Resources<<" + MASKS % 5 + b">>")
    return page(stream(TEXT + b"/X gs 0 0 600 700 re f"), MASKS % 5, [mask])


def glyphs():
    font = (b"<</Type/Font/Subtype/Type3/FontBBox[0 0 9 9]/FontMatrix[1 0 0 1 0 0]/FirstChar 65"
            b"/LastChar 65/Widths[9]/Encoding<</Differences[65/A]>>/CharProcs<</A 5 0 R>>"
            b"/Resources<<" + FORMS % 6 + b">>>>")
    glyph = stream(b"9 0 d0 /X Do")
    return page(stream(TEXT + b"BT /T 9 Tf 99 99 Td (AAAA) Tj ET"), b"",
                [glyph, *nested(FORM, FORMS, b"/X Do ")[1:]], fonts=FONT + b"/T " + font)


def appearance():
    note = b"/Annots[<</Type/Annot/Subtype/Stamp/Rect[0 0 600 700]/F 4/AP<</N 5 0 R>>>>]"
    return page(stream(TEXT), b"", nested(FORM, FORMS, b"/X Do "), note)


def long_content():
    return page(packed(TEXT + b"0 0 m 9 9 l S\n" * (16 << 20)), b"")


def long_array(entries):
    """All objects but the stream of them come out of it, and one holds millions of zeros."""
    objects = [b"<</Type/Catalog/Pages 2 0 R%s>>" % entries,
               b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
               b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]>>", b"[" + b"0 " * 20_000_000 + b"]"]
    places = [sum(len(text) + 1 for text in objects[:number]) for number in range(4)]
    index = b" ".join(b"%d %d" % (number, place) for number, place in enumerate(places, 1)) + b" "
    data, [place] = written([packed(index + b"\n".join(objects),
                                    b"/Type/ObjStm/N 4/First %d" % len(index))], 5)
    rows = b"\0\0\0\0\0\0" + b"".join(b"\2\0\0\0\5%c" % number for number in range(4))
    rows += b"\1%s\0\1%s\0" % (place.to_bytes(4, "big"), len(data).to_bytes(4, "big"))
    table, _ = written([stream(rows, b"/Type/XRef/Size 7/W[1 4 1]/Root 1 0 R")], 6)
    return data + table.partition(b"\n")[2] + b"startxref\n%d\n%%%%EOF\n" % len(data)


def array():
    return long_array(b"")


def array_in_catalogue():
    return long_array(b"/OpenAction 4 0 R")


def long_table():
    """Tens of millions of rows of the table of objects, for a kilobyte each million."""
    data, places = written([b"<</Type/Catalog/Pages 2 0 R>>", b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
                            b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 612 792]>>"])
    count = 8_000_000
    rows = b"\0\0\0" + b"".join(b"\1" + place.to_bytes(2, "big") for place in places)
    rows += b"\1\0\1" * (count - 4)
    table, _ = written([packed(rows, b"/Type/XRef/Size %d/W[1 2 0]/Root 1 0 R" % count)], 4)
    return data + table.partition(b"\n")[2] + b"startxref\n%d\n%%%%EOF\n" % len(data)


FILES = [forms, forms_in_themselves, patterns, pattern_in_itself, masks, mask_in_itself, glyphs,
         appearance, long_content, array, array_in_catalogue, long_table]
