"""Damages PDFs, always in the same way for the same random source."""

import re
import subprocess

LARGEST_UNPACKED = 8 << 20
ODD_NUMBERS = [b"0", b"-1", b"1", b"2", b"255", b"65536", b"2147483647", b"-2147483648",
               b"4294967296", b"9223372036854775807", b"99999999999999999999", b"0.00000001",
               b"-0.5", b"1" + b"0" * 38, b"." + b"9" * 40]
NUMBER = re.compile(rb"(?<=[ \[\n])-?\d+(?:\.\d+)?(?=[ \]\n])")
REFERENCE = re.compile(rb"(?<=[ \[\n])(\d+) 0 R\b")
NAME = re.compile(rb"/[A-Za-z][A-Za-z0-9]*")
OBJECT = re.compile(rb"^(\d+) 0 obj\n(.*?)^endobj$", re.MULTILINE | re.DOTALL)
VALUE = re.compile(rb"(?<=[A-Za-z] )(\d+ 0 R|\[[^\[\]]*\]|<<[^<>]*>>|\(\w*\))")


def pick(random, pattern, data):
    """Any match, near a random place: long files need not be searched whole."""
    match = pattern.search(data, random.randrange(len(data)))
    return match or pattern.search(data)


def put(data, match, new, group=0):
    return data[:match.start(group)] + new + data[match.end(group):]


# Damages to the bytes as they are.

def flip_bits(random, data):
    data = bytearray(data)
    for _ in range(random.choice([1, 3, 20])):
        data[random.randrange(len(data))] ^= 1 << random.randrange(8)
    return bytes(data)


def overwrite_bytes(random, data):
    at = random.randrange(len(data))
    new = random.choice([random.randbytes(random.randrange(1, 60)), b"\0" * 40, b"9" * 12, b"<<[(" * 5])
    return data[:at] + new + data[at + len(new):]


def move_bytes(random, data):
    start, end = sorted(random.randrange(len(data)) for _ in range(2))
    end = min(end, start + 2000)
    at = random.choice([random.randrange(len(data)), end])
    part = data[start:end]
    return random.choice([data[:start] + data[end:], data[:at] + part + data[at:]])


def cut_off(random, data):
    return data[:random.randrange(len(data))]


def change_digit(random, data):
    match = pick(random, re.compile(rb"\d+"), data)
    digits = bytes(random.choice(b"0123456789") for _ in match[0]) if match else b""
    return put(data, match, digits) if match else data


# Damages to the structure, which leave the rest of the file in order.

def change_number(random, data):
    match = pick(random, NUMBER, data)
    return put(data, match, random.choice(ODD_NUMBERS)) if match else data


def change_reference(random, data):
    match = pick(random, REFERENCE, data)
    other = pick(random, REFERENCE, data)
    return put(data, match, other[0]) if match else data


def refer_to_itself(random, data):
    """Some value of an object becomes the object."""
    found = pick(random, OBJECT, data)
    value = found and VALUE.search(data, found.start(2), found.end(2))
    return put(data, value, found[1] + b" 0 R") if value else data


def change_name(random, data):
    match = pick(random, NAME, data)
    other = pick(random, NAME, data)
    return put(data, match, other[0]) if match else data


def change_value(random, data):
    """A value of another kind, or none."""
    match = pick(random, VALUE, data)
    others = [b"null", b"true", b"[]", b"<<>>", b"()", b"/Name", b"[null 1 (a)]", b"0"]
    if random.random() < 0.4:
        others = [pick(random, VALUE, data)[0]] if match else []
    return put(data, match, random.choice(others)) if match else data


def nest_value(random, data):
    match = pick(random, VALUE, data)
    if not match:
        return data
    depth = random.choice([1, 30, 600, 40_000])
    begin, end = random.choice([(b"[", b"]"), (b"<</Kids [", b"]>>"), (b"<</A ", b">>")])
    return put(data, match, begin * depth + match[0] + end * depth)


def exchange_objects(random, data):
    first, second = pick(random, OBJECT, data), pick(random, OBJECT, data)
    return put(data, first, second[2], 2) if first else data


def remove_object(random, data):
    match = pick(random, OBJECT, data)
    return put(data, match, b"null\n", 2) if match else data


TO_BYTES = [flip_bits, overwrite_bytes, move_bytes, cut_off, change_digit]
TO_STRUCTURE = [change_number, change_reference, refer_to_itself, change_name, change_value,
                nest_value, exchange_objects, remove_object]


def unpacked(pdf):
    """The file with everything readable in it; None where qpdf cannot read it, or it is huge."""
    command = ["qpdf", "--qdf", "--object-streams=disable", "--no-original-object-ids",
               "--warning-exit-0", pdf, "-"]
    result = subprocess.run(command, capture_output=True, timeout=60, check=False)
    is_good = result.returncode == 0 and len(result.stdout) <= LARGEST_UNPACKED
    return result.stdout if is_good else None


def with_new_table(data):
    """Corrects lengths and the cross-reference table of an unpacked file."""
    result = subprocess.run(["fix-qdf"], input=data, capture_output=True, timeout=60, check=False)
    return result.stdout if result.returncode == 0 else data


def damaged(random, pdf):
    """The bytes of the file `pdf`, damaged, and the names of what was done to them."""
    contents = unpacked(pdf) if random.random() < 0.7 else None
    kinds = TO_STRUCTURE if contents else TO_BYTES
    data = contents or pdf.read_bytes()
    done = random.choices(kinds, k=random.choice([1, 1, 2, 4]))
    for kind in done:
        if data:
            data = kind(random, data)
    if contents and random.random() < 0.9:
        data = with_new_table(data)
    return data, [kind.__name__ for kind in done]
