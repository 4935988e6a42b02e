"""How outside tools see a page before and after its text was edited: its words in their places, and
its ink. Everything answers what has gone wrong, or None."""

import html
import re
import subprocess
import unicodedata
from collections import Counter, defaultdict

TIME_LIMIT = 30
DPI = 80
POINT = 72 / DPI
WORD = re.compile(r'<word xMin="([-\d.e]+)" yMin="([-\d.e]+)" xMax="([-\d.e]+)" '
                  r'yMax="([-\d.e]+)">(.*?)</word>')


class Word:
    """Lengths in points, from the upper left corner of the page as displayed."""

    def __init__(self, left, top, right, bottom, text):
        self.left, self.top, self.right, self.bottom = map(float, (left, top, right, bottom))
        self.text = html.unescape(text)


def read_words(pdf, page):
    out = subprocess.run(["pdftotext", "-bbox", "-cropbox", "-f", str(page + 1), "-l",
                          str(page + 1), pdf, "-"], capture_output=True, timeout=TIME_LIMIT,
                         check=False).stdout.decode(errors="replace")
    return [Word(*match) for match in WORD.findall(out)]


def draw(pdf, page, folder, name):
    """(width, height, pixels) as poppler draws it; None when it does not."""
    subprocess.run(["pdftoppm", "-cropbox", "-r", str(DPI), "-f", str(page + 1), "-l",
                    str(page + 1), "-singlefile", pdf, folder / name],
                   stderr=subprocess.DEVNULL, timeout=TIME_LIMIT, check=False)
    picture = folder / f"{name}.ppm"
    if not picture.exists():
        return None
    _, size, _, pixels = picture.read_bytes().split(b"\n", 3)
    width, height = map(int, size.split())
    return width, height, pixels


def ink_bounds(picture):
    """(left, top, right, bottom) in points of all that is not white; None for an empty page."""
    width, height, pixels = picture
    white = b"\xff" * (width * 3)
    paper = int.from_bytes(white, "big")
    left, top, right, bottom = width, None, 0, 0
    for y in range(height):
        row = pixels[y * width * 3:(y + 1) * width * 3]
        if row == white:
            continue
        ink = int.from_bytes(row, "big") ^ paper
        left = min(left, width - (ink.bit_length() + 23) // 24)
        right = max(right, width - ((ink & -ink).bit_length() - 1) // 24)
        top = y if top is None else top
        bottom = y + 1
    return None if top is None else (left * POINT, top * POINT, right * POINT, bottom * POINT)


def ink_outside(before, after):
    """Whether ink has left the margins: what the page kept free, but for half an inch."""
    old, new = ink_bounds(before), ink_bounds(after)
    if old is None or new is None:
        return None if old == new else "the page is empty"
    margin, tolerance = 36, 2
    width, height = before[0] * POINT, before[1] * POINT
    allowed = (min(old[0], margin), min(old[1], margin), max(old[2], width - margin),
               max(old[3], height - margin))
    beyond = (allowed[0] - new[0], allowed[1] - new[1], new[2] - allowed[2], new[3] - allowed[3])
    if max(beyond) <= tolerance:
        return None
    side = ("left", "top", "right", "bottom")[beyond.index(max(beyond))]
    return f"{max(beyond):.0f} points beyond the {side} margin"


def flat(text):
    """Words may be broken at the ends of lines, or no longer be. Dots that lead to a page number make
    room for others."""
    text = re.sub(r"[\s\-\u00ad\u2010\u2011]+", "", unicodedata.normalize("NFKC", text))
    return re.sub(r"\.{4,}", "", text)


def reads_alike(words, text):
    """Whether the page has all letters of the text: some lie outside of it, or are read as others."""
    return not Counter(flat(text)) - Counter(flat("".join(word.text for word in words)))


def changed_words(before, after, old_text, new_text):
    """Whether any word was lost or changed but those that the edit was about."""
    letters = Counter(flat("".join(word.text for word in before)))
    letters.subtract(flat(old_text))
    letters.update(flat(new_text))
    letters.subtract(flat("".join(word.text for word in after)))
    lost = "".join(letter * count for letter, count in letters.items() if count > 0)
    if lost:
        return f"lost {lost[:40]!r}"
    known = flat("".join(word.text for word in before)) + "\n" + flat(new_text)
    for word in after:
        if flat(word.text).rstrip(".") not in known:  # dots that lead on may touch a word
            return f"new word {word.text!r}"
    return None


def is_within(word, area):
    left, top, right, bottom = area
    return (left <= (word.left + word.right) / 2 <= right and
            top <= (word.top + word.bottom) / 2 <= bottom)


def run_of_words(words, word):
    """What stands in one line with it, up to the next gap that parts columns."""
    row = sorted((other for other in words if abs(other.bottom - word.bottom) < 1),
                 key=lambda other: other.left)
    widest = 0.8 * (word.bottom - word.top)
    run = [word]
    for step in (1, -1):
        place = row.index(word)
        while 0 <= place + step < len(row):
            near, far = row[place], row[place + step]
            if (far.left - near.right if step > 0 else near.left - far.right) > widest:
                break
            run.append(far)
            place += step
    return run


def keeps_its_middle_or_end(before, after, word, block):
    """Whether the word's line in its block, (left, top, right, bottom), still ends where it did, or
    stands around the same middle: what is set so moves as a whole."""
    def ends(words):
        line = [other for other in words if abs(other.bottom - word.bottom) < 1 and
                block[0] - 20 < (other.left + other.right) / 2 < block[2] + 20]
        return min((other.left for other in line), default=0), max((other.right for other in line),
                                                                    default=0)
    old, new = ends(before), ends(after)
    return abs(new[1] - old[1]) < 1 or abs(sum(new) - sum(old)) < 2


def moved_words(before, after, areas):
    """Whether a word has left its place that has nothing to do with the edit: one outside of the
    areas, (left, top, right, bottom) in points."""
    places = defaultdict(list)
    for word in after:
        places[word.text].append(word)
    for word in before:
        if any(is_within(word, area) for area in areas):
            continue
        if not any(abs(other.left - word.left) < 0.6 and abs(other.bottom - word.bottom) < 0.6
                   for other in places[word.text]):
            return repr(word.text)
    return None


def covered_word(before, after):
    """Whether words lie on each other that did not."""
    def overlaps(words):
        words = sorted(words, key=lambda word: word.top)
        found = []
        for i, word in enumerate(words):
            for other in words[i + 1:]:
                if other.top >= word.bottom:
                    break
                height = min(word.bottom, other.bottom) - max(word.top, other.top)
                width = min(word.right, other.right) - max(word.left, other.left)
                if width > 1 and height > 0.5 * min(word.bottom - word.top,
                                                    other.bottom - other.top):
                    found.append(f"{word.text} and {other.text}")
        return found
    old, new = overlaps(before), overlaps(after)
    return next((pair for pair in new if pair not in old), "") if len(new) > len(old) else None


def needless_move(before, after, block):
    """Whether words above or beside the edited block moved, or those below it although it has as
    many lines as before. On a full page the gaps between paragraphs give way a little, so that
    those above go up by no more than a line. `block` is (left, top, right, bottom)."""
    places = defaultdict(list)
    for word in after:
        places[word.text].append(word)
    images = []  # of each word that is not the block's own
    for word in before:
        if is_within(word, block):
            continue
        images.append((word, [other for other in places[word.text]
                              if abs(other.left - word.left) < 0.6]))
        if not images[-1][1]:
            return f"{word.text!r} moved to the side"
    shifts = Counter(round(other.bottom - word.bottom) for word, others in images
                     for other in others if word.bottom > block[3])
    usual = max(shifts, key=shifts.get, default=0)
    explained, moved = set(), 0
    for word, others in images:
        stays = [other for other in others if abs(other.bottom - word.bottom) < 1]
        if not stays and word.bottom < block[1] + 1:
            line = 1.5 * (word.bottom - word.top)
            if not any(0 < word.bottom - other.bottom < line for other in others):
                return f"{word.text!r} above moved"
        moved += not stays
        followed = [other for other in others if abs(other.bottom - word.bottom - usual) < 1]
        explained.add(id((followed or stays or others)[0]))
    own_lines = {round(word.bottom) for word in before if is_within(word, block)}
    new_lines = {round(word.bottom) for word in after if id(word) not in explained}
    if moved and len(own_lines) == len(new_lines):
        return f"{moved} words below moved, but no line was added"
    return None


def torn_row(before, after, cell):
    """Whether texts have left their row that stand beside the edited cell, (left, top, right, bottom),
    or a line lower, above the next row: where the next text of the cell's column begins. They may go
    down together with the middle or the end of a row that has got higher."""
    left, top, right, bottom = cell
    below = [word for word in before
             if word.top > bottom - 1 and word.left < right and word.right > left]
    if not below:
        return None
    places = defaultdict(list)
    for word in after:
        places[word.text].append(word)

    def moves(word):
        return {round(other.bottom - word.bottom) for other in places[word.text]
                if abs(other.left - word.left) < 1}

    next_row = min(below, key=lambda word: word.top)
    growth = max(moves(next_row), default=0)
    together = set(range(growth + 1))
    for word in before:
        is_beside = word.right < left or word.left > right
        is_near = top - 1 < word.top < bottom + 0.6 * (word.bottom - word.top)
        if is_beside and is_near and word.bottom < next_row.top + 1:
            together &= {way + slack for way in moves(word) for slack in (-1, 0, 1)}
            if not together:
                return repr(word.text)
    return None


def parted_line(before, after, blocks, edited):
    """Whether texts that shared a line no longer do. Columns of running text may part, and so may
    the lines of the edited block itself. `blocks` are (left, top, right, bottom, words)."""
    places = defaultdict(list)
    for word in after:
        places[word.text].append(word)
    lines = []
    for word in sorted(before, key=lambda word: (word.bottom, word.left)):
        middle = (word.left + word.right) / 2, (word.top + word.bottom) / 2
        around = [block for block in blocks
                  if block[0] <= middle[0] <= block[2] and block[1] <= middle[1] <= block[3]]
        if any(block is edited or block[4] > 25 for block in around):
            continue
        if not lines or word.bottom - lines[-1][-1].bottom > 1:
            lines.append([])
        lines[-1].append(word)
    for line in lines:
        shared = None
        for word in line:
            shifts = {round(other.bottom - word.bottom) for other in places[word.text]
                      if abs(other.left - word.left) < 1}
            near = {shift + by for shift in shifts for by in (-1, 0, 1)}
            shared = near if shared is None else shared & near
            if not shared:
                return f"{line[0].text!r} and {word.text!r}"
    return None
