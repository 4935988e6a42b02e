import type { Rect } from '../bridge/boxes';

export type Boxes = readonly (Rect | undefined)[];

/** The sides of a rectangle along a line of text and across it. */
interface Sides {
  along: number;
  length: number;
  across: number;
  height: number;
}

export const isBlank = (character: string | undefined) =>
  character === undefined || /\s/.test(character);
const isDigit = (character: string | undefined) => /^\p{Nd}$/u.test(character ?? '');
const isOverlap = (a: number, aLength: number, b: number, bLength: number) =>
  a + 1e-6 < b + bLength && b + 1e-6 < a + aLength;
const isColumn = (a: Rect, b: Rect) => isOverlap(a.x, a.width, b.x, b.width);
const isRow = (a: Rect, b: Rect) => isOverlap(a.y, a.height, b.y, b.height);

function union(a: Rect, b: Rect): Rect {
  const x = Math.min(a.x, b.x);
  const y = Math.min(a.y, b.y);
  const right = Math.max(a.x + a.width, b.x + b.width);
  const bottom = Math.max(a.y + a.height, b.y + b.height);
  return { x, y, width: right - x, height: bottom - y };
}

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
    private isUpright: boolean,
  ) {}

  /** Where a part of it stands, as high as the whole line. */
  part(start: number, end: number): Rect | undefined {
    let part: Rect | undefined;
    for (let place = Math.max(start, this.start); place < Math.min(end, this.end); place++) {
      const box = this.boxes[place];
      if (box) part = part ? union(part, box) : box;
    }
    if (!part) return undefined;
    const { x, y, width, height } = this.rect;
    return this.isUpright ? { ...part, x, width } : { ...part, y, height };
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

  /** How much of the paragraph's length is left behind the end of the line. */
  roomIn(paragraph: Rect): number {
    const line = this.#sides(this.rect);
    const whole = this.#sides(paragraph);
    return this.#directionAt(this.start) > 0
      ? whole.along + whole.length - line.along - line.length
      : line.along - whole.along;
  }

  lengthOf(part: Rect): number {
    return this.#sides(part).length;
  }

  /**
   * How far the point is from the line, were it as long as this paragraph; `shape` is the width of the
   * page divided by its height. Beside a line one is still nearer to it than to a longer one below.
   */
  distanceOf(paragraph: Rect, x: number, y: number, shape: number) {
    const area = this.isUpright
      ? { ...this.rect, y: paragraph.y, height: paragraph.height }
      : { ...this.rect, x: paragraph.x, width: paragraph.width };
    const dx = Math.max(area.x - x, x - area.x - area.width, 0) * shape;
    const dy = Math.max(area.y - y, y - area.y - area.height, 0);
    return this.isUpright ? dx + dy / 4 : dy + dx / 4;
  }

  /** Whether the point is on the line or not farther from it than the line is high. */
  isNear(x: number, y: number, shape: number) {
    const { rect } = this;
    const dx = Math.max(rect.x - x, x - rect.x - rect.width) * shape;
    const dy = Math.max(rect.y - y, y - rect.y - rect.height);
    return Math.max(dx, dy) <= (this.isUpright ? rect.width * shape : rect.height);
  }

  /** With the line below, as one text of both. */
  with(next: TextLine) {
    const { characters, boxes, start, isUpright } = this;
    return new TextLine(characters, boxes, start, next.end, union(this.rect, next.rect), isUpright);
  }

  /** A part of it, only as long and as high as its letters. */
  cut(start: number, end: number): TextLine | undefined {
    const { characters, boxes, isUpright } = this;
    let rect: Rect | undefined;
    for (let place = start; place < end; place++) {
      const box = boxes[place];
      if (isSeen(box) && !isBlank(characters[place])) rect = rect ? union(rect, box) : box;
    }
    return rect && new TextLine(characters, boxes, start, end, rect, isUpright);
  }

  /** Whether the other stands above or below it, and not farther away than so many of its heights. */
  isNextLine(other: TextLine, heights: number) {
    if (other.isUpright !== this.isUpright || this.isBeside(other)) return false;
    const a = this.#sides(this.rect);
    const b = this.#sides(other.rect);
    const gap = Math.max(a.across, b.across) - Math.min(a.across + a.height, b.across + b.height);
    return gap < (heights - 1) * Math.min(a.height, b.height);
  }

  isBeside({ rect, isUpright }: TextLine) {
    if (isUpright !== this.isUpright) return false;
    const a = this.#sides(this.rect);
    const b = this.#sides(rect);
    const shared = Math.min(a.across + a.height, b.across + b.height) - Math.max(a.across, b.across);
    return shared > Math.min(a.height, b.height) / 2;
  }

  /**
   * Its parts between gaps that are wider than any between words: a whole row of a table may be one
   * line. Numbers stand closer to each other there, but never as far apart in a sentence. `shape` as
   * above.
   */
  cells(shape: number): TextLine[] {
    const cells: TextLine[] = [];
    const scale = this.isUpright ? 1 / shape : shape;
    const height = this.#sides(this.rect).height / scale;
    let from = this.start;
    let rect: Rect | undefined;
    let last: string | undefined;
    const close = (to: number) => {
      if (rect) cells.push(new TextLine(this.characters, this.boxes, from, to, rect, this.isUpright));
      from = to;
      rect = undefined;
    };
    for (let place = this.start; place < this.end; place++) {
      const box = this.boxes[place];
      if (!isSeen(box) || isBlank(this.characters[place])) continue;
      const character = this.characters[place];
      const widestGap = (isDigit(last) && isDigit(character) ? 0.8 : 1.8) * height;
      if (rect && this.#gapBetween(rect, box) > widestGap) close(place);
      rect = rect ? union(rect, box) : box;
      last = character;
    }
    close(this.end);
    return cells;
  }

  /** Whether it stands in the same column as the other, above or below. */
  isInColumnOf({ rect, isUpright }: TextLine) {
    if (isUpright !== this.isUpright) return false;
    const a = this.#sides(this.rect);
    const b = this.#sides(rect);
    const shared = Math.min(a.along + a.length, b.along + b.length) - Math.max(a.along, b.along);
    return shared > Math.min(a.length, b.length) / 2;
  }

  /** Where its middle is along the text and across it. */
  get middle() {
    const { along, length, across, height } = this.#sides(this.rect);
    return { along: along + length / 2, across: across + height / 2 };
  }

  /** Whether it is read to the left, or upwards. */
  get isBackwards() {
    return this.#directionAt(this.start) < 0;
  }

  /** Of turned text, the next line may stand at the left. */
  get isNextAtLeft() {
    return this.isUpright && !this.isBackwards;
  }

  /** How long it is when it has so many lines; `shape` as above. */
  lengthInHeights(shape: number, lines: number) {
    const { length, height } = this.#sides(this.rect);
    return (length * lines * (this.isUpright ? 1 / shape : shape)) / height;
  }

  #gapBetween(one: Rect, other: Rect) {
    const a = this.#sides(one);
    const b = this.#sides(other);
    return Math.max(b.along - a.along - a.length, a.along - b.along - b.length);
  }

  #sides({ x, y, width, height }: Rect): Sides {
    return this.isUpright
      ? { along: y, length: height, across: x, height: width }
      : { along: x, length: width, across: y, height };
  }

  #middle(place: number) {
    const box = this.boxes[place];
    if (!box) return undefined;
    const { along, length } = this.#sides(box);
    return along + length / 2;
  }

  /** 1 if the text runs to the right or downwards here, -1 if to the left or upwards. */
  #directionAt(place: number) {
    const here = this.#middle(place);
    const near = (step: number) => {
      for (let other = place + step; other >= this.start && other < this.end; other += step) {
        const middle = this.#middle(other);
        if (middle !== undefined && middle !== here) return middle;
      }
      return undefined;
    };
    const next = near(1);
    if (here !== undefined && next !== undefined) return next > here ? 1 : -1;
    const former = near(-1);
    return here !== undefined && former !== undefined && former > here ? -1 : 1;
  }
}

/** The lines of a paragraph: characters from `start` to `end`. */
export function linesOf(characters: readonly string[], boxes: Boxes, start: number, end: number) {
  const flow = flowOf(characters, boxes, start, end);
  const lines: TextLine[] = [];
  let from = start;
  let rect: Rect | undefined;
  let last: Rect | undefined;
  const close = (to: number) => {
    if (rect) lines.push(new TextLine(characters, boxes, from, to, rect, flow === 'columns'));
    if (rect) from = to;
    rect = last = undefined;
  };
  for (let place = start; place < end; place++) {
    if (characters[place] === '\n') close(place);
    const box = boxes[place];
    if (!isSeen(box) || isBlank(characters[place])) continue;
    if (rect && !isSameLine(flow, rect, last!, box)) close(place);
    rect = rect ? union(rect, box) : box;
    last = box;
  }
  close(end);
  return lines;
}

const isSeen = (box: Rect | undefined): box is Rect =>
  box !== undefined && box.width > 0 && box.height > 0;

type Flow = 'lines' | 'columns' | 'mixed';

function isSameLine(flow: Flow, line: Rect, last: Rect, next: Rect) {
  if (flow === 'columns') return isColumn(line, next);
  if (flow === 'lines') return isRow(line, next);
  return isColumn(last, next) || isRow(last, next);
}

/** How most letters follow each other. */
function flowOf(characters: readonly string[], boxes: Boxes, start: number, end: number): Flow {
  let rows = 0;
  let columns = 0;
  let former: Rect | undefined;
  for (let place = start; place < end; place++) {
    const box = boxes[place];
    if (!isSeen(box) || isBlank(characters[place])) continue;
    if (former && isColumn(former, box)) columns++;
    if (former && isRow(former, box)) rows++;
    former = box;
  }
  if (columns > rows && columns >= 2 * rows) return 'columns';
  return rows > columns && rows >= 2 * columns ? 'lines' : 'mixed';
}
