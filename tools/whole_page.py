"""Whether a page still holds together after one of its texts has got longer: what shared a row does
so still, paragraphs, frames and tables are in one piece, and nothing lies where it did not.

It looks at the words and the lines that outside tools see, and knows nothing of how they moved."""

import re
import subprocess
from collections import defaultdict
from xml.etree import ElementTree

from edited_text import changed_words, is_within, read_words

SVG = "{http://www.w3.org/2000/svg}"
LINK = "{http://www.w3.org/1999/xlink}href"
NUMBER = re.compile(r"-?[\d.]+(?:e-?\d+)?")
SLACK = 0.7       # points that nobody sees
TOUCHING = 1.6    # the width of lines
MOST_SHAPES = 3000
TIME_LIMIT = 30


def read_shapes(pdf, page):
    """(left, top, right, bottom) of each figure that is drawn, in order. None where there are
    thousands."""
    try:
        run = subprocess.run(["pdftocairo", "-svg", "-f", str(page + 1), "-l", str(page + 1), pdf, "-"],
                             capture_output=True, timeout=TIME_LIMIT, check=False)
        root = ElementTree.fromstring(run.stdout)
    except (subprocess.TimeoutExpired, ElementTree.ParseError):
        return None
    clips = {clip.get("id"): bounds_of(clip[0]) for clip in root.iter(SVG + "clipPath") if len(clip)}
    shapes = []
    walk([one for one in root if one.tag == SVG + "g"], clips, None, shapes)
    return shapes if len(shapes) <= MOST_SHAPES else None


def walk(elements, clips, seen, shapes):
    for element in elements:
        if element.tag == SVG + "g":
            clip = clips.get((element.get("clip-path") or "")[5:-1])
            walk(element, clips, shared(seen, clip) if seen and clip else clip or seen, shapes)
        elif element.tag == SVG + "path":
            shapes += [shared(one, seen) if seen else one for one in figures_of(element)]
        elif element.tag == SVG + "use" and "image" in element.get(LINK, ""):
            place = placed([(0, 0), (1, 1)], element.get("transform"))
            shapes.append(shared(place, seen) if seen else place)


def placed(points, transform):
    a, b, c, d, e, f = map(float, NUMBER.findall(transform)) if transform else (1, 0, 0, 1, 0, 0)
    xs = [a * x + c * y + e for x, y in points]
    ys = [b * x + d * y + f for x, y in points]
    return min(xs), min(ys), max(xs), max(ys)


def figures_of(path):
    for figure in path.get("d", "").split("M")[1:]:
        if figure.count("C") > figure.count("L") + 1:
            continue  # a drawing: its sides are no lines that words stand between
        numbers = list(map(float, NUMBER.findall(figure)))
        if len(numbers) > 2:
            yield placed(list(zip(numbers[::2], numbers[1::2])), path.get("transform"))


def bounds_of(path):
    all_figures = list(figures_of(path)) or [(0, 0, 0, 0)]
    return (*map(min, *[one[:2] for one in all_figures], all_figures[0][:2]),
            *map(max, *[one[2:] for one in all_figures], all_figures[0][2:]))


def shared(one, other):
    return (*map(max, one[:2], other[:2]), *map(min, one[2:], other[2:]))


class Look:
    """What outside tools see of a page."""

    def __init__(self, pdf, page):
        words = read_words(pdf, page)
        usual = sorted(word.bottom - word.top for word in words)[len(words) // 2] if words else 0
        # What runs across the page, such as "Draft", lies on its text anyway.
        self.words = [word for word in words if word.bottom - word.top < 3 * usual]
        self.shapes = read_shapes(pdf, page)


def broken_page(before, after, free, paragraphs, height):
    """What no longer holds together; None when all is well. `free` are the places of words that need
    not keep to others: of the text that has changed, and of numbers that count lines. `paragraphs`
    are those of running text, in points from the top left."""
    moves = defaultdict(list)
    for word in after.words:
        moves[word.text].append(word)

    def ways(word):
        return {other.bottom - word.bottom for other in moves[word.text]
                if abs(other.left - word.left) < SLACK}

    words = [word for word in before.words if not runs_up(word) and
             not any(is_within(word, place) for place in free)]
    for word in words:
        if not ways(word):
            return f"{word.text!r} has gone, or moved to the side"
    return (torn_row(words, ways, paragraphs) or torn_paragraph(words, ways, paragraphs) or
            off_the_page(before.words, after.words, height) or covered_word(before.words, after.words)
            or torn_lines(before, after, words, ways))


def runs_up(word):
    return len(word.text) > 2 and word.bottom - word.top > word.right - word.left


def together(ways, others):
    return {way for way in ways if any(abs(way - other) < SLACK for other in others)}


def torn_row(words, ways, paragraphs):
    """Columns of running text share baselines by chance."""
    def column(word):
        return next((i for i, place in enumerate(paragraphs) if is_within(word, place)), None)

    words = sorted(words, key=lambda word: (word.bottom, word.left))
    row = []
    for word in words + [None]:
        if row and (not word or word.bottom - row[0].bottom > 1):
            row.sort(key=lambda one: one.left)
            for one, other in zip(row, row[1:]):
                is_number = one.right - one.left < 3 * (one.bottom - one.top) and (
                    other.left - one.right < 4 * (one.bottom - one.top))
                if column(one) != column(other) and (column(one) is not None or (
                        column(other) is not None and not is_number)):
                    continue
                if not together(ways(one), ways(other)):
                    return f"{one.text!r} and {other.text!r} no longer share a row"
            row = []
        row.append(word)
    return None


def torn_paragraph(words, ways, paragraphs):
    for place in paragraphs:
        shared_ways = None
        for word in words:
            if is_within(word, place):
                shared_ways = ways(word) if shared_ways is None else together(shared_ways, ways(word))
                if not shared_ways:
                    return f"the paragraph with {word.text!r} is in pieces"
    return None


def off_the_page(before, after, height):
    end = max([height - 10, *(word.bottom for word in before)]) + SLACK
    return next((f"{word.text!r} is off the page" for word in after if word.bottom > end), None)


def covered_word(before, after):
    """Fonts lie about the heights of their letters: only the middles of words count."""
    def covered(words):
        places = [(word.left, 0.6 * word.top + 0.4 * word.bottom, word.right,
                   0.4 * word.top + 0.6 * word.bottom, word.text) for word in words]
        places.sort(key=lambda place: place[1])
        found = []
        for i, one in enumerate(places):
            for other in places[i + 1:]:
                if other[1] >= one[3]:
                    break
                if min(one[2], other[2]) - max(one[0], other[0]) > 1:
                    found.append(f"{one[4]!r} and {other[4]!r} lie on each other")
        return found
    old, new = covered(before), covered(after)
    return next((pair for pair in new if pair not in old), "") if len(new) > len(old) else None


def torn_lines(before, after, words, ways):
    """Edges that touched each other do so still, and no word has changed its place among them."""
    if before.shapes is None or after.shapes is None or len(before.shapes) != len(after.shapes):
        return None
    edges = []  # (y, left, right, y now)
    for old, new in zip(before.shapes, after.shapes):
        if abs(old[0] - new[0]) + abs(old[2] - new[2]) > 2:
            continue  # lines below words
        edges += [(old[1], old[0], old[2], new[1]), (old[3], old[0], old[2], new[3])]
    edges.sort()
    for i, (y, left, right, now) in enumerate(edges):
        for other in edges[i + 1:]:
            if other[0] - y > TOUCHING:
                break
            touch = other[1] < right + TOUCHING and other[2] > left - TOUCHING
            if touch and abs((other[3] - now) - (other[0] - y)) > SLACK:
                return f"drawn lines have parted at {left:.0f}, {y:.0f}"
    for word in words:
        middle, height = (word.left + word.right) / 2, (word.top + word.bottom) / 2
        fits = any(all((y < height) == (now < height + way) or abs(y - height) < 4
                       for y, left, right, now in edges if left <= middle <= right)
                   for way in ways(word))
        if not fits:
            return f"{word.text!r} has left its place among the lines"
    return crossed_word(before, after)


def crossed_word(before, after):
    def crossed(look):
        return sum(shape[3] - shape[1] < 2 and shape[0] < (word.left + word.right) / 2 < shape[2] and
                   word.top + 0.3 * (word.bottom - word.top) < shape[1] <
                   word.bottom - 0.3 * (word.bottom - word.top)
                   for word in look.words for shape in look.shapes)
    return "a line runs through a word" if crossed(after) > crossed(before) else None


__all__ = ["Look", "broken_page", "changed_words"]
