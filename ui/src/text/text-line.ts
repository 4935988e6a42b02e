import { type Rect, around, holdsPoint } from '../viewer/places';
import { SlantedBand } from './slanted-band';

type Boxes = readonly (Rect | undefined)[];

export const isBlank = (character: string | undefined) =>
  character === undefined || /\s/.test(character);

/** Characters that stand in one line on the displayed page, which may run in any direction. */
export class TextLine {
  constructor(
    private characters: readonly string[],
    private boxes: Boxes,
    readonly start: number,
    readonly end: number,
    /** Around all its letters. */
    readonly rect: Rect,
    /** Runs downwards or upwards: turned text, or letters below each other. */
    readonly isUpright: boolean,
    /** Where it runs neither so nor level. */
    readonly band?: SlantedBand,
  ) {}

  get letters() {
    return lettersOf(this.characters, this.boxes, this.start, this.end);
  }

  holds(x: number, y: number) {
    return this.band ? this.band.isWithin(0, x, y) : holdsPoint(this.rect, x, y);
  }

  /** Where a part of it stands, as high as the whole line. Blanks at its ends may reach far beside it. */
  part(start: number, end: number): Rect | undefined {
    let [from, to] = [Math.max(start, this.start), Math.min(end, this.end)];
    const isOnlyBlank = this.characters.slice(from, to).every(isBlank);
    while (!isOnlyBlank && isBlank(this.characters[from])) from++;
    while (!isOnlyBlank && isBlank(this.characters[to - 1])) to--;
    const letters = this.boxes.slice(from, to).filter((box) => box !== undefined);
    if (letters.length === 0) return undefined;
    const part = around(letters);
    const { x, y, width, height } = this.rect;
    const marked = this.isUpright ? { ...part, x, width } : { ...part, y, height };
    // Some blanks take no room: there is nothing to mark.
    return isSeen(marked) ? marked : undefined;
  }

  /** The character that is nearest to the point, and the place before or behind it. */
  nearest(x: number, y: number) {
    const point = this.isUpright ? y : x;
    let best = { character: this.start, place: this.start, distance: Infinity };
    for (let character = this.start; character < this.end; character++) {
      const middle = this.#middle(character);
      if (middle === undefined) continue;
      const distance = Math.abs(middle - point);
      if (distance >= best.distance) continue;
      const isBehind = (point - middle) * this.#directionAt(character) > 0;
      best = { character, place: isBehind ? character + 1 : character, distance };
    }
    return best;
  }

  /** Where the caret stands before or behind a letter. */
  edgeOf(letter: number, isBehind: boolean) {
    const { x, y, width, height } = this.boxes[letter] ?? this.rect;
    const isFar = isBehind === this.#directionAt(letter) > 0;
    return this.isUpright ? { x, y: isFar ? y + height : y } : { x: isFar ? x + width : x, y };
  }

  /**
   * How far the point is from the line, were it as long as this paragraph; `shape` is the width of the
   * page divided by its height. Beside a line one is still nearer to it than to a longer one below.
   */
  distanceOf(paragraph: Rect, x: number, y: number, shape: number) {
    if (this.band) {
      const { along, across } = this.band.away(x, y);
      // Where it lies over another line, that one is meant.
      return across + along / 4 + 1e-9;
    }
    const area = this.isUpright
      ? { ...this.rect, y: paragraph.y, height: paragraph.height }
      : { ...this.rect, x: paragraph.x, width: paragraph.width };
    const dx = Math.max(area.x - x, x - area.x - area.width, 0) * shape;
    const dy = Math.max(area.y - y, y - area.y - area.height, 0);
    return this.isUpright ? dx + dy / 4 : dy + dx / 4;
  }

  /** Whether the point is on the line or not farther from it than the line is high. */
  isNear(x: number, y: number, shape: number) {
    if (this.band) return this.band.isWithin(this.band.thickness, x, y);
    const { rect } = this;
    const dx = Math.max(rect.x - x, x - rect.x - rect.width) * shape;
    const dy = Math.max(rect.y - y, y - rect.y - rect.height);
    return Math.max(dx, dy) <= (this.isUpright ? rect.width * shape : rect.height);
  }

  #middle(place: number) {
    const box = this.boxes[place];
    return box && (this.isUpright ? box.y + box.height / 2 : box.x + box.width / 2);
  }

  /** 1 if the text runs to the right or downwards here, -1 if to the left or upwards. */
  #directionAt(place: number) {
    const here = this.#middle(place);
    if (here === undefined) return 1;
    for (const step of [1, -1]) {
      for (let other = place + step; other >= this.start && other < this.end; other += step) {
        const middle: number = this.#middle(other) ?? here;
        if (middle !== here) return middle > here === step > 0 ? 1 : -1;
      }
    }
    return 1;
  }
}

/** The lines of a paragraph, which has line feeds between them: characters from `start` to `end`. */
export function linesOf(
  characters: readonly string[],
  boxes: Boxes,
  start: number,
  end: number,
  shape: number,
) {
  const lines: TextLine[] = [];
  const isUpright = runsUpright(boxes.slice(start, end).filter(isSeen));
  let from = start;
  for (let to = start + 1; to <= end; to++) {
    if (to < end && characters[to] !== '\n') continue;
    const letters = lettersOf(characters, boxes, from, to);
    if (letters.length === 0) continue;
    const band = SlantedBand.around(letters, letters, shape);
    lines.push(new TextLine(characters, boxes, from, to, around(letters), isUpright, band));
    from = to;
  }
  return lines;
}

const lettersOf = (characters: readonly string[], boxes: Boxes, start: number, end: number) =>
  boxes
    .slice(start, end)
    .filter((box, index): box is Rect => isSeen(box) && !isBlank(characters[start + index]));

const isSeen = (box: Rect | undefined): box is Rect =>
  box !== undefined && box.width > 0 && box.height > 0;

/** Whether letters follow each other downwards or upwards, as most of them do then. */
function runsUpright(letters: readonly Rect[]) {
  const shared = (a: number, aLength: number, b: number, bLength: number) =>
    Math.min(a + aLength, b + bLength) - Math.max(a, b);
  const isAbove = (one: Rect, next: Rect) =>
    shared(one.x, one.width, next.x, next.width) > shared(one.y, one.height, next.y, next.height);
  const steps = letters.slice(1).filter((next, index) => isAbove(letters[index]!, next));
  return 2 * steps.length > letters.length;
}
