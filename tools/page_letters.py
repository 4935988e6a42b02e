"""The letters of a page with their places, as mupdf reads them, and what becomes of them."""

import html
import re
import subprocess

PAGE = re.compile(r'<page id="[^"]*" width="([\d.]+)" height="([\d.]+)">')
ITEM = re.compile(r'<font name="[^"]*" size="([-\d.e]+)">'
                  r'|<line [^>]*dir="([-\d.e]+) ([-\d.e]+)"'
                  r'|<char quad="([^"]+)" x="([-\d.e]+)" y="([-\d.e]+)"[^>]* c="([^"]*)"')
MOVED = 0.75  # points; less is not seen


class Letter:
    """A character with its origin, and the box that is its own, from the top left."""

    def __init__(self, text, origin, box, middles, line):
        self.text, self.origin, self.box, self.middles, self.line = text, origin, box, middles, line


def read_letters(pdf, page, time_limit):
    """((width, height), letters) of the page as it is displayed; None when mupdf can't read it."""
    try:
        text = subprocess.run(["mutool", "draw", "-q", "-F", "stext", "-o", "-", pdf, str(page)],
                              stdout=subprocess.PIPE, stderr=subprocess.DEVNULL,
                              timeout=time_limit, check=False).stdout.decode(errors="replace")
    except subprocess.TimeoutExpired:
        return None
    size = PAGE.search(text)
    if not size:
        return None
    letters, em, direction, line = [], 1.0, (1.0, 0.0), 0
    for found in ITEM.finditer(text):
        if found[1]:
            em = abs(float(found[1]))
        elif found[2]:
            direction, line = (float(found[2]), float(found[3])), line + 1
        elif found[4] and not html.unescape(found[7]).isspace():
            letters.append(placed(found, em, direction, line))
    return (float(size[1]), float(size[2])), letters


def placed(found, em, direction, line):
    """From the base line up to the height of capitals, and as far down as letters reach."""
    quad = list(map(float, found[4].split()))
    x, y = float(found[5]), float(found[6])
    along, up = direction, (direction[1], -direction[0])
    width = (quad[2] - quad[0]) * along[0] + (quad[3] - quad[1]) * along[1]
    corners = [(x + a * width * along[0] + b * em * up[0], y + a * width * along[1] + b * em * up[1])
               for a in (0, 1) for b in (-0.22, 0.75)]
    box = (min(p[0] for p in corners), min(p[1] for p in corners),
           max(p[0] for p in corners), max(p[1] for p in corners))
    # Accents without a width of their own are drawn over the letter before.
    places = [0.5 * width] + [-0.25 * em] * (width < 0.01 * em)
    middles = [(x + place * along[0] + 0.27 * em * up[0], y + place * along[1] + 0.27 * em * up[1])
               for place in places]
    return Letter(html.unescape(found[7]), (x, y), box, middles, line)


def words_of(letters):
    """(box, text) of letters that follow each other closely."""
    words, word = [], []
    for letter in letters + [None]:
        follows = word and letter and letter.line == word[-1].line and letter.text.isalnum() and all(
            letter.box[i] < word[-1].box[i + 2] + 1 and word[-1].box[i] < letter.box[i + 2] + 1
            for i in (0, 1))
        if not follows:
            if word:
                words.append((tuple(pick(one.box[i] for one in word)
                                    for i, pick in enumerate((min, min, max, max))),
                              "".join(one.text for one in word)))
            word = []
        if letter and letter.text.isalnum():
            word.append(letter)
    return words


def touches(box, marks):
    return any(box[0] < right and left < box[2] and box[1] < bottom and top < box[3]
               for left, top, right, bottom in marks)


def is_under(letter, marks):
    return any(all(left < x < right and top < y < bottom for x, y in letter.middles)
               for left, top, right, bottom in marks)


def stands_there(letter, letters):
    """Whether one of these has its place, whatever it reads as."""
    return any(abs(one.origin[0] - letter.origin[0]) < MOVED
               and abs(one.origin[1] - letter.origin[1]) < MOVED for one in letters)


def compare(before, after, marks):
    """(left, lost, new): letters that are still under a mark, such as no mark touched but that have
    gone or moved, and such as were not there before."""
    places = {}
    for letter in after:
        places.setdefault((round(letter.origin[0]), round(letter.origin[1])), []).append(letter)

    def take(letter):
        """Whether there still is one like it, which then answers for no other."""
        x, y = round(letter.origin[0]), round(letter.origin[1])
        for place in [(x + dx, y + dy) for dx in (0, -1, 1) for dy in (0, -1, 1)]:
            for one in places.get(place, []):
                if one.text == letter.text and stands_there(letter, [one]):
                    places[place].remove(one)
                    return True
        return False

    def has_to_stay(letter):
        has_room = letter.box[0] < letter.box[2] and letter.box[1] < letter.box[3]
        return has_room and not touches(letter.box, marks)

    lost = [one for one in before if has_to_stay(one) and not take(one)]
    left = [one for one in after if is_under(one, marks)]
    for letter in before:
        if not has_to_stay(letter):
            take(letter)
    new = [one for letters in places.values() for one in letters if one not in left]
    return left, lost, new
