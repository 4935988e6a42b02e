import type { Rect } from '../bridge/boxes';
import { around } from '../viewer/places';
import type { FindMatch, TextBlock } from '../bridge/text';
import { type TextLine, isBlank, linesOf } from './text-line';

/** From one character up to another, which does not belong to it. */
export interface Stretch {
  start: number;
  end: number;
  /** Only the cells of one column of a table belong to it. */
  isColumn?: boolean;
}

export interface Paragraph extends Stretch {
  block: TextBlock;
  lines: TextLine[];
}

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/**
 * The text of a page: characters in reading order, and where each stands. A place in the text is the
 * number of characters before it. Characters are code points, as the commands count them.
 */
export class PageText {
  readonly paragraphs: Paragraph[] = [];
  #characters: string[] = [];
  #boxes: (Rect | undefined)[] = [];

  constructor(
    blocks: readonly TextBlock[],
    /** Width divided by height of the page: distances are measured with it. */
    private shape: number,
  ) {
    for (const block of blocks) {
      const start = this.length;
      for (const { text, charBoxes } of block.runs) {
        const characters = [...text];
        const withoutBox = Math.max(characters.length - charBoxes.length, 0);
        for (const [index, character] of characters.entries()) {
          this.#characters.push(character);
          this.#boxes.push(charBoxes[index - withoutBox]);
        }
      }
      const lines = linesOf(this.#characters, this.#boxes, start, this.length);
      this.paragraphs.push({ start, end: this.length, block, lines });
    }
  }

  get length() {
    return this.#characters.length;
  }

  slice({ start, end }: Stretch) {
    return this.#characters.slice(start, end).join('');
  }

  /** What a found place covers; none when the page has changed since. */
  stretchOf({ blockId, runIndex, charStart, charLen }: FindMatch): Stretch | undefined {
    const paragraph = this.paragraphs.find(({ block }) => block.id === blockId);
    if (!paragraph) return undefined;
    const before = paragraph.block.runs.slice(0, runIndex);
    const start = before.reduce((sum, { text }) => sum + [...text].length, paragraph.start + charStart);
    return { start, end: start + charLen };
  }

  paragraphAt(character: number): Paragraph | undefined {
    return this.paragraphs.find(({ end }) => character < end) ?? this.paragraphs.at(-1);
  }

  /** Whether a line of text lies at this point of the page. */
  isAt(x: number, y: number) {
    return this.paragraphs.some(({ lines }) =>
      lines.some(({ rect }) => holdsPoint(rect, x, y)),
    );
  }

  /** Whether a line lies so near that a drag from here is meant for its text. */
  isNear(x: number, y: number) {
    return this.paragraphs.some(({ lines }) => lines.some((line) => line.isNear(x, y, this.shape)));
  }

  /** The words whose letters have their middle in the area; each piece of text is one part. */
  within(area: Rect): string {
    let found = '';
    let last = -1;
    for (const [place, box] of this.#boxes.entries()) {
      if (!box || !holdsPoint(area, box.x + box.width / 2, box.y + box.height / 2)) continue;
      if (found && last !== place - 1) found += ' ';
      found += this.#characters[place];
      last = place;
    }
    return found.replace(/\s+/g, ' ').trim();
  }

  /** The character that is nearest to a point of the page, and the place before or behind it. */
  nearest(x: number, y: number) {
    let best: { line: TextLine; distance: number } | undefined;
    for (const { block, lines } of this.paragraphs) {
      for (const line of lines) {
        // Where paragraphs overlap, the closer line wins.
        const distance =
          line.distanceOf(block.bbox, x, y, this.shape) + line.distanceOf(line.rect, x, y, this.shape) / 100;
        if (!best || distance < best.distance) best = { line, distance };
      }
    }
    return best?.line.nearest(x, y) ?? { character: 0, place: 0 };
  }

  /** The word of a character; blanks and signs stand alone. */
  wordAt(character: number): Stretch {
    const paragraph = this.paragraphAt(character);
    if (!paragraph) return { start: 0, end: 0 };
    const { start, end } = paragraph;
    const at = Math.min(Math.max(character, start), end - 1);
    const before = this.slice({ start, end: at }).length;
    const { segment, index } = words.segment(this.slice(paragraph)).containing(before)!;
    const wordStart = at - [...segment.slice(0, before - index)].length;
    return { start: wordStart, end: wordStart + [...segment].length };
  }

  /** What recognition has read there on a scan, where each word is a piece of its own. */
  recognizedWord(character: number): { text: string; rect: Rect } | undefined {
    const paragraph = this.paragraphs.find(({ start, end }) => character >= start && character < end);
    if (!paragraph?.block.overImage) return undefined;
    let end = paragraph.start;
    for (const run of paragraph.block.runs) {
      const start = end;
      end += [...run.text].length;
      if (character >= end) continue;
      const boxes = this.#boxes.slice(start, end).filter((box) => box !== undefined);
      return boxes.length > 0 ? { text: run.text.trim(), rect: around(boxes) } : undefined;
    }
    return undefined;
  }

  /** Where the keys lead from a place: none when that is on another page. */
  next(place: number, by: 'letter' | 'word' | 'line', step: 1 | -1): number | undefined {
    const character = step > 0 ? place : place - 1;
    if (by === 'line') return this.#nextLine(character, step);
    if (character < 0 || character >= this.length) return undefined;
    if (by === 'letter') return place + step;
    const { start, end } = this.wordAt(character);
    const reached = step > 0 ? end : start;
    // A word with the blanks before it, or behind it, is one step.
    const isWord = !isBlank(this.#characters[character]);
    return isWord ? reached : (this.next(reached, by, step) ?? reached);
  }

  #nextLine(character: number, step: 1 | -1) {
    const lines = this.paragraphs.flatMap((paragraph) => paragraph.lines);
    const index = lines.findIndex(({ end }) => character < end);
    const box = this.#boxes[character];
    return lines[index + step]?.nearest(box?.x ?? 0, box?.y ?? 0).place;
  }

  /**
   * Whether who goes from one end to the other means a column of a table and not its rows: both are
   * cells, and one stands below the other.
   */
  isColumn({ start, end }: Stretch): boolean {
    const first = this.#cellAt(start);
    const last = this.#cellAt(Math.max(end - 1, start));
    return !!first && !!last && !first.isBeside(last) && first.isInColumnOf(last);
  }

  /** Rows are read one after the other: what comes next in a row stands beside it. */
  #cellAt(character: number): TextLine | undefined {
    const index = this.paragraphs.findIndex(({ end }) => character < end);
    const paragraph = this.paragraphs[index];
    const line = paragraph?.lines.find(({ end }) => character < end);
    if (!line) return undefined;
    const cells = line.cells(this.shape);
    const former = this.paragraphs[index - 1];
    const next = this.paragraphs[index + 1];
    const isCell =
      cells.length > 1 ||
      (former && isSameRow(former, paragraph!)) ||
      (next && isSameRow(paragraph!, next));
    return isCell ? cells.find(({ end }) => character < end) : undefined;
  }

  /** The paragraphs of which something lies in the stretch; of a column, each with its cells. */
  #paragraphsIn({ start, end, isColumn }: Stretch): Paragraph[] {
    const inside = this.paragraphs.filter(
      (paragraph) => paragraph.start < end && paragraph.end > start,
    );
    const ends = isColumn && [this.#cellAt(start), this.#cellAt(end - 1)];
    if (!ends) return inside;
    return inside.flatMap((paragraph) => {
      const lines = paragraph.lines
        .flatMap((line) => line.cells(this.shape))
        .filter((cell) => ends.some((one) => one?.isInColumnOf(cell)));
      return lines.length > 0 ? { ...paragraph, lines } : [];
    });
  }

  /** One rectangle for each line: as long as the stretch, as high as the line. */
  rects(stretch: Stretch): Rect[] {
    const { start, end } = stretch;
    return this.#paragraphsIn(stretch).flatMap(({ lines }) =>
      lines.flatMap((line) => line.part(start, end) ?? []),
    );
  }

  /** As it is pasted elsewhere: a line for each paragraph, a tab between the cells of a row. */
  copy(stretch: Stretch): string {
    let copied = '';
    let former: Paragraph | undefined;
    for (const paragraph of this.#paragraphsIn(stretch)) {
      if (former) copied += isSameRow(former, paragraph) ? '\t' : '\n';
      copied += this.#flowing(paragraph, stretch);
      former = paragraph;
    }
    return copied;
  }

  /** Lines that were broken only for want of room go on as one. */
  #flowing(paragraph: Paragraph, { start, end }: Stretch) {
    const { lines } = paragraph;
    let flowing = '';
    let former: TextLine | undefined;
    for (const line of lines) {
      const part = this.slice({ start: Math.max(line.start, start), end: Math.min(line.end, end) });
      if (!part) continue;
      const isNewLine = former !== undefined && part.startsWith('\n');
      const text = part.replace(/^\n/, '');
      // Of a column, only some cells are there.
      const isApart = former !== undefined && former.end !== line.start;
      const breaks = isApart ? 'author' : isNewLine ? this.breakBefore(paragraph, line) : 'none';
      if (breaks === 'none') flowing += text;
      else if (breaks === 'word') flowing = this.#joined(flowing, text);
      else flowing = flowing.trimEnd() + (breaks === 'room' ? ' ' : '\n') + text.trimStart();
      former = line;
    }
    return flowing;
  }

  /** The hyphen was for the end of the line only, unless the page has the word with it elsewhere. */
  #joined(broken: string, rest: string) {
    const word = /[\p{L}-]+$/u.exec(broken)![0] + /^\p{L}+/u.exec(rest)![0];
    const isOwn = this.#characters.join('').toLowerCase().includes(word.toLowerCase());
    return (isOwn ? broken : broken.slice(0, -1)) + rest;
  }

  boxOf(character: number): Rect | undefined {
    return this.#boxes[character];
  }

  /** Why a line begins where it does: in a word, for want of room, or because its author said so. */
  breakBefore(paragraph: Paragraph, line: TextLine): 'none' | 'word' | 'room' | 'author' {
    const { lines, block } = paragraph;
    const former = lines[lines.indexOf(line) - 1];
    if (!former || this.#characters[line.start] !== '\n') return 'none';
    const isInWord =
      /\p{L}-$/u.test(this.slice(former)) && /^\n\p{Ll}/u.test(this.slice(line));
    if (isInWord) return 'word';
    return this.#isFull(former, line, block.bbox) && !this.#hasOwnLines(paragraph) ? 'room' : 'author';
  }

  /** An address or a closing: short lines that all had room for more, and no sentence that goes on. */
  #hasOwnLines({ lines, block }: Paragraph) {
    const column = this.#columnAround(block.bbox);
    if (block.bbox.width > (2 / 3) * column.width) return false;
    return lines.every((line, index) => {
      const former = lines[index - 1];
      if (!former) return true;
      const goesOn = /^\s*\p{Ll}/u.test(this.slice(line)) && !/,\s*$/.test(this.slice(former));
      return !goesOn && !this.#isFull(former, line, column);
    });
  }

  /** How far lines reach above and below this place, up to what stands beside it. */
  #columnAround(place: Rect): Rect {
    let left = place.x;
    let right = place.x + place.width;
    let leftLimit = 0;
    let rightLimit = 1;
    for (const { bbox } of this.paragraphs.map(({ block }) => block)) {
      const end = bbox.x + bbox.width;
      const isBeside = bbox.y < place.y + place.height && bbox.y + bbox.height > place.y;
      if (isBeside && bbox.x >= place.x + place.width) rightLimit = Math.min(rightLimit, bbox.x);
      else if (isBeside && end <= place.x) leftLimit = Math.max(leftLimit, end);
      else if (bbox.x < place.x + place.width && end > place.x) {
        left = Math.min(left, bbox.x);
        right = Math.max(right, end);
      }
    }
    left = Math.max(left, leftLimit);
    return { ...place, x: left, width: Math.min(right, rightLimit) - left };
  }

  /** Whether the first word of the next line had no room on this one. */
  #isFull(line: TextLine, next: TextLine, paragraph: Rect) {
    let end = next.start;
    while (end < next.end && isBlank(this.#characters[end])) end++;
    while (end < next.end && !isBlank(this.#characters[end])) end++;
    const word = next.part(next.start, end);
    return !word || line.roomIn(paragraph) < next.lengthOf(word) * 1.2;
  }
}

export const holdsPoint = (rect: Rect, x: number, y: number) =>
  x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height;

function isSameRow(former: Paragraph, next: Paragraph) {
  const last = former.lines.at(-1);
  return last !== undefined && next.lines[0] !== undefined && last.isBeside(next.lines[0]);
}
