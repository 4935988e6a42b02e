"""Ways to write an update that its readers may take in different ways, and papers that a forger has
prepared before somebody signed them."""

import re

# To some readers these are blanks, to others a part of the word, or its end.
ODD_BYTES = [b"\0", b"\t", b"\v", b"\f", b"\x1c", b"\x7f", b"\x80", b"\x85", b"\xa0", b"\xff",
             b"%\n", b"#20", b"#0B", b"#00", b"\\", b"{", b")"]
NUMBER_KINDS = ["%s.0", "%s.", "+%s", "0%s", "%se0", "--%s", "%s.0.1", "429496729%s", "%s_"]

FONT = b"<</Type/Font/Subtype/Type1/BaseFont/Helvetica/Encoding/WinAnsiEncoding>>"
# Every digit is shown as another one.
OTHER_FONT = FONT.replace(b"/WinAnsiEncoding", b"<</Type/Encoding/Differences[48/nine/eight/seven"
                          b"/six/five/four/three/two/one/zero]>>")


def written_oddly(text, dice):
    """The same object, as no honest program writes it."""
    kind = dice.random()
    ends = [match.end() for match in re.finditer(rb"/[A-Za-z]+|[0-9]+(?= )", text)]
    if kind < 0.4 and ends:
        at = dice.choice(ends)
        return text[:at] + dice.choice(ODD_BYTES) + text[at:]
    entries = list(re.finditer(rb"(/[A-Za-z]+) ([0-9]+) 0 R", text))
    if kind < 0.8 and entries:  # a second entry, whose name only some readers take for the same
        entry = dice.choice(entries)
        other = b"%s %d 0 R" % (entry[1], int(entry[2]) + dice.choice([1, 2, 3, -1]))
        hidden = entry[1] + dice.choice(ODD_BYTES) + entry[0][len(entry[1]):]
        return text[:entry.start()] + other + hidden + text[entry.end():]
    numbers = list(re.finditer(rb"(?<![0-9.#])[0-9]+(?![0-9.])", text))
    if not numbers:
        return text
    number = dice.choice(numbers)
    changed = (dice.choice(NUMBER_KINDS) % number[0].decode()).encode()
    return text[:number.start()] + changed + text[number.end():]


def prepared_objects(dice):
    """A rental contract with things that say nothing yet, or something else to other readers. The
    signature comes into field 7 as object 8."""
    content = dice.choice([
        b"BT /F1 24 Tf 72 700 Td (Rent: EUR 750) Tj ET",
        b"BT /F1 24 Tf 72 700 Td [(Rent: EUR )20 0 R(750)] TJ ET",
        b"BT /F1 24 Tf 1 0 0 1 72 20 0 R Tm (Rent: EUR 750) Tj ET",
        b"BT /New 24 Tf 72 700 Td (Rent: EUR 750) Tj ET /X1 Do"])
    kind = dice.choice([b"/FT/Ch/Opt[(EUR 750)]", b"/FT/Btn/Ff 65536/MK<</CA(EUR 750)>>",
                        b"/FT/Tx/V(EUR 750)", b"/FT/Ch/Ff 131072/V(EUR 750)/Opt[(EUR 750)]",
                        b"/FT/Btn/AS/On/V/On/MK<</CA(8)>>"])
    style = dice.choice([b"", b"/DA(/New 24 Tf 0 g)", b"/DA(/Helv 24 Tf 0 g)"])
    look = dice.choice([b"", b"", b"/AP<</N 12 0 R>>", b"/AP<</N<</On 12 0 R>>>>"])
    needs = dice.choice([b"", b"/NeedAppearances true"])
    form_style = dice.choice([b"", b"/DA(/Helv 12 Tf 0 g)"])
    stream = lambda entries, data: b"<<%s/Length %d>>\nstream\n%s\nendstream" % (entries, len(data), data)
    return {
        1: b"<</Type/Catalog/Pages 2 0 R/AcroForm 6 0 R>>",
        2: b"<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 612 792]>>",
        3: b"<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources 5 0 R/Annots[7 0 R 9 0 R 10 0 R]>>",
        4: stream(b"", content),
        5: b"<</Font<</F1 11 0 R>>/XObject<</X1 12 0 R>>>>",
        6: b"<</Fields[7 0 R 9 0 R]/SigFlags 3%s%s/DR 13 0 R>>" % (needs, form_style),
        7: b"<</Type/Annot/Subtype/Widget/FT/Sig/T(First)/V 8 0 R/Rect[0 0 0 0]/F 132/P 3 0 R>>",
        9: b"<</Type/Annot/Subtype/Widget/T(a)/F 4/P 3 0 R/Rect[150 600 400 630]%s%s%s>>" %
           (kind, style, look),
        10: b"<</Type/Annot/Subtype/FreeText/F 4/Rect[150 500 400 530]/Contents(EUR 750)"
            b"/Parent 14 0 R%s%s>>" % (dice.choice([b"", style]), dice.choice([b"", look])),
        11: dice.choice([FONT, OTHER_FONT]),
        12: stream(b"/Type/XObject/Subtype/Form/BBox[0 0 250 30]/Resources 5 0 R",
                   b"BT /F1 24 Tf 20 8 Td (EUR 150) Tj ET"),
        13: b"<</Font<</Helv 11 0 R>>>>",
        14: b"<</DA(/Helv 24 Tf 1 g)/V(EUR 150)>>",
        # Who looks for objects finds another text of the page.
        15: stream(b"", b"4 0 obj\n" + stream(b"", content.replace(b"750", b"150")) + b"\nendobj"),
    }
