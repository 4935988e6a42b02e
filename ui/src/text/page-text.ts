import type { Rect } from '../bridge/boxes';
import { around, holdsPoint } from '../viewer/places';
import type { FindMatch, TextBlock } from '../bridge/text';
import { type Piece, holdsSentences, pieceAt, piecesBetween, piecesOf } from './dragged-cells';
import type { Paragraph, Stretch } from './paragraph';
import {
  type Places,
  areBeside,
  areInOneCell,
  columnsBefore,
  isBesideLabel,
  isInOneLine,
  isNextInRow,
  isOfTable,
  nextCell,
  placesOf,
  stepsBetween,
} from './table-cells';
import { SlantedBand } from './slanted-band';
import { type TextLine, isBlank, linesOf } from './text-line';

/** What was filled in or typed among the words of a line, and the character that it stands before. */
interface Answer {
  place: number;
  paragraph: Paragraph;
}

/** A place that somebody points at: empty between two letters, or a word. */
export interface Pointed extends Stretch {
  /** The nearest one. */
  character: number;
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
  /** What people read as one: along level lines, and along upright ones. */
  #pieces: (readonly Piece[])[] = [];
  #places: Places | undefined;
  #answers: Answer[] | undefined;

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
      const lines = linesOf(this.#characters, this.#boxes, start, this.length, shape);
      const slanted = lines.find(({ band }) => band);
      const band = slanted && SlantedBand.around(lines.flatMap(({ letters }) => letters), slanted.letters, shape);
      this.paragraphs.push({ start, end: this.length, block, lines, band });
    }
  }

  get length() {
    return this.#characters.length;
  }

  slice({ start, end }: Stretch) {
    return this.#characters.slice(start, end).join('');
  }

  /** Without the letters that the page cuts off, as cells that are too narrow do: they have empty boxes. */
  #seen({ start, end }: Stretch) {
    const isSeen = (character: string, index: number) => {
      const box = this.#boxes[start + index];
      return isBlank(character) || !box || box.width > 0 || box.height > 0;
    };
    return this.#characters.slice(start, end).filter(isSeen).join('');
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

  lineAt(character: number): TextLine | undefined {
    return this.paragraphAt(character)?.lines.find(({ end }) => character < end);
  }

  /** Whether a line of text lies at this point of the page. */
  isAt(x: number, y: number) {
    return this.paragraphs.some(({ lines }) => lines.some((line) => line.holds(x, y)));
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

  /** The same with the answers among them, such as the ticks of "☐ yes ☐ no". */
  #read({ start, end }: Stretch) {
    let read = '';
    let from = start;
    for (const { place, paragraph } of this.#answersIn({ start, end })) {
      read += `${this.#seen({ start: from, end: place })}${this.#seen(paragraph).trim()} `;
      from = place;
    }
    return read + this.#seen({ start: from, end });
  }

  #answersIn(...stretches: Stretch[]): Answer[] {
    this.#answers ??= this.paragraphs
      .flatMap((paragraph) => {
        const place = paragraph.block.editable ? undefined : this.#placeAmongWords(paragraph);
        return place === undefined ? [] : { place, paragraph };
      })
      .sort((a, b) => a.place - b.place);
    return this.#answers.filter(({ place }) => stretches.some(({ start, end }) => start < place && place < end));
  }

  /** None for what stands before or behind them, or lies over several letters, as stamps do. */
  #placeAmongWords({ lines: [answer, ...others] }: Paragraph): number | undefined {
    if (!answer || others.length > 0) return undefined;
    const x = answer.rect.x + answer.rect.width / 2;
    const y = answer.rect.y + answer.rect.height / 2;
    const isLevel = ({ block }: Paragraph) => block.editable && block.direction === 'ltr';
    const line = this.paragraphs
      .filter(isLevel)
      .flatMap(({ lines }) => lines)
      .find((other) => !other.isUpright && !other.band && other.holds(x, y));
    if (!line) return undefined;
    const letters = this.#boxes.slice(line.start, line.end).flatMap((box, index) => {
      const place = line.start + index;
      return box && !/[\s_.]/.test(this.#characters[place]!) ? { place, box } : [];
    });
    const covered = letters.filter(({ box }) =>
      holdsPoint(answer.rect, box.x + box.width / 2, box.y + box.height / 2),
    );
    return covered.length > 1 ? undefined : letters.find(({ box }) => box.x >= x)?.place;
  }

  /** The character that is nearest to a point of the page, and the place before or behind it. */
  nearest(x: number, y: number) {
    let best: { line: TextLine; distance: number } | undefined;
    for (const { block, lines } of this.paragraphs) {
      for (const line of lines) {
        // Where paragraphs overlap, the closer line wins. The blank in a drawn cell belongs to its text.
        const isInCell = block.cell != null && holdsPoint(block.cell, x, y);
        const distance =
          (line.distanceOf(block.bbox, x, y, this.shape) + line.distanceOf(line.rect, x, y, this.shape) / 100) *
          (isInCell ? 1e-3 : 1);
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

  /** The stretch with the rest of the words that it begins and ends in. */
  inWholeWords({ start, end }: Stretch): Stretch {
    return {
      start: start < this.length ? this.wordAt(start).start : start,
      end: end > 0 && end <= this.length ? this.wordAt(end - 1).end : end,
    };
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
  next(place: number, by: 'letter' | 'word', step: 1 | -1): number | undefined {
    const character = step > 0 ? place : place - 1;
    if (character < 0 || character >= this.length) return undefined;
    if (by === 'letter') return place + step;
    const { start, end } = this.wordAt(character);
    const reached = step > 0 ? end : start;
    // A word with the blanks before it, or behind it, is one step.
    const isWord = !isBlank(this.#characters[character]);
    return isWord ? reached : (this.next(reached, by, step) ?? reached);
  }

  /** The same by a line, or by a row of a table, from the edge before or behind a letter. */
  nextLine(letter: number, isBehind: boolean, step: 1 | -1) {
    const all = this.paragraphs.flatMap(({ lines }) => lines);
    const index = all.findIndex(({ end }) => letter < end);
    const paragraph = this.paragraphs.find(({ lines }) => lines.includes(all[index]!));
    const isLast = all[index] === paragraph?.lines.at(step > 0 ? -1 : 0);
    const cell = isLast ? nextCell(paragraph!, step, this.paragraphs) : undefined;
    const next = cell?.lines.at(step > 0 ? 0 : -1) ?? all[index + step];
    const edge = all[index]?.edgeOf(letter, isBehind);
    return edge && next?.nearest(edge.x, edge.y);
  }

  /** The same as in `piecesBetween`, with whole words at the ends. */
  between(...points: [Pointed, Pointed]): Stretch[] | undefined {
    const isUpright = this.lineAt(points[0].character)?.isUpright ?? false;
    const pieces = (this.#pieces[Number(isUpright)] ??= piecesOf(this.paragraphs, isUpright));
    const ends = points.map(({ character }) => pieceAt(pieces, character));
    const between = ends[0] && ends[1] && piecesBetween(ends[0], ends[1], pieces);
    const first = between?.find((piece) => ends.includes(piece));
    return between?.map((piece) => {
      let { start, end } = piece;
      const place = points[ends.indexOf(piece)];
      const isWord = (character: number) => !holdsSentences(piece) && !isBlank(this.#characters[character]);
      if (place && piece === first) {
        for (start = Math.max(place.start, start); start > piece.start && isWord(start - 1); ) start--;
      } else if (place) {
        for (end = Math.min(place.end, end); end < piece.end && isWord(end); ) end++;
      }
      return { start, end };
    });
  }

  #paragraphsIn({ start, end }: Stretch): Paragraph[] {
    return this.paragraphs.filter((paragraph) => paragraph.start < end && paragraph.end > start);
  }

  /** One rectangle for each line: as long as the stretch, as high as the line. */
  rects(...stretches: Stretch[]): Rect[] {
    return stretches.flatMap((stretch) =>
      this.#paragraphsIn(stretch).flatMap(({ lines }) =>
        lines.flatMap((line) => line.part(stretch.start, stretch.end) ?? []),
      ),
    );
  }

  /** As it is pasted elsewhere: a line for each paragraph, a tab between the cells of a row. */
  copy(...stretches: Stretch[]): string {
    const answers = this.#answersIn(...stretches).map(({ paragraph }) => paragraph);
    const parts = stretches.flatMap((stretch) =>
      this.#paragraphsIn(stretch).flatMap((paragraph) => {
        if (answers.includes(paragraph)) return [];
        const text = this.#flowing(paragraph, stretch);
        return { paragraph, text: stretches.length > 1 ? text.trim() : text };
      }),
    );
    const isOneLine = (paragraph: Paragraph) => stretches.length > 1 || isInOneLine(paragraph, this.paragraphs);
    // Whoever takes one cell alone keeps its paragraphs.
    const isOneCell = parts.every(({ paragraph }) => areInOneCell(parts[0]!.paragraph, paragraph));
    const isRow = (index: number) => {
      if (isOneCell) return false;
      const [one, next] = [parts[index - 1]?.paragraph, parts[index]?.paragraph];
      if (!one || !next || !isOneLine(one) || !isOneLine(next)) return false;
      const isOfRow = areInOneCell(one, next) && this.paragraphs.some((other) => areBeside(other, one));
      return isOfRow || isNextInRow(one, next);
    };
    const places = (this.#places ??= placesOf(this.paragraphs));
    const empty = columnsBefore(
      parts.map(({ paragraph }) => paragraph),
      places,
    );
    // A sentence may go on in the next column, or on the other side of a picture.
    const goesOn = (index: number) => {
      const [before, { paragraph, text }] = [parts[index - 1]?.paragraph, parts[index]!];
      return before?.block.flowsOn.at(-1) && paragraph.block.kind === 'running' && /^\p{Ll}/u.test(text);
    };
    // Names and what they are stand below each other as well.
    const paragraphBegin = (index: number) => (/,\s*$/.test(parts[index - 1]!.text) ? ' ' : '\n');
    return parts
      .map(({ paragraph, text }, index) => {
        const begin = index > 0 ? '\n' : '';
        if (goesOn(index)) return ' ' + text.trimStart();
        const isCell = parts.length > 1 && isOfTable(paragraph, this.paragraphs);
        if (parts[index - 1]?.paragraph === paragraph) return (isCell ? ' ' : '\n') + text;
        if (isOneCell) return (index > 0 ? paragraphBegin(index) : '') + text;
        if (!isCell && !isRow(index) && !isRow(index + 1)) return begin + text;
        // A cell stays in one line, whatever it holds, and empty ones count as well.
        const before = isRow(index)
          ? '\t'.repeat(stepsBetween(parts[index - 1]!.paragraph, parts[index]!.paragraph, places)) ||
            (isBesideLabel(paragraph, places) ? paragraphBegin(index) : ' ')
          : begin + '\t'.repeat(empty[index]!);
        return before + text.trim().replace(/\s*\n\s*/g, ' ');
      })
      .join('');
  }

  /** Lines that were broken only for want of room go on as one. */
  #flowing(paragraph: Paragraph, { start, end }: Stretch) {
    const { lines } = paragraph;
    let flowing = '';
    let former: TextLine | undefined;
    for (const line of lines) {
      const part = this.#read({ start: Math.max(line.start, start), end: Math.min(line.end, end) });
      if (!part) continue;
      const isNewLine = former !== undefined && part.startsWith('\n');
      const text = part.replace(/^\n/, '');
      const breaks = isNewLine ? this.breakBefore(paragraph, line) : 'none';
      if (breaks === 'none') flowing += text;
      else if (breaks === 'word') flowing = this.#joined(flowing, text);
      else flowing = joinedLines(flowing.trimEnd(), breaks === 'room' ? ' ' : '\n', text.trimStart());
      former = line;
    }
    return flowing;
  }

  /** The hyphen was for the end of the line only, unless the page has the word with it elsewhere. */
  #joined(broken: string, rest: string) {
    const word = (/[\p{L}-]+[\u00AD\u2010]?$/u.exec(broken)?.[0] ?? '') + (/^\p{L}+/u.exec(rest)?.[0] ?? '');
    const isOwn = this.#characters.join('').toLowerCase().includes(word.toLowerCase());
    return (isOwn ? broken : broken.slice(0, -1)) + rest;
  }

  /** Why a line begins where it does: in a word, for want of room, or because its author said so. */
  breakBefore({ lines, block }: Paragraph, line: TextLine): 'none' | 'word' | 'room' | 'author' {
    const index = lines.indexOf(line);
    const isNewLine = ({ start }: TextLine) => this.#characters[start] === '\n';
    if (index <= 0 || !isNewLine(line)) return 'none';
    const isInWord =
      /\p{L}[-\u00AD\u2010]$/u.test(this.slice(lines[index - 1]!)) && /^\n\p{Ll}/u.test(this.slice(line));
    if (isInWord) return 'word';
    return block.flowsOn[lines.slice(0, index).filter(isNewLine).length] ? 'room' : 'author';
  }
}

/** Chinese and Japanese sentences have no blanks, nor do they get one where a line ends. */
const hasNoBlanks = /^[\p{Ideographic}\u3001-\u30FF\uFF01-\uFF1F]/u;

const joinedLines = (line: string, joint: string, next: string) =>
  line + (joint === ' ' && (hasNoBlanks.test([...line].at(-1) ?? '') || hasNoBlanks.test(next)) ? '' : joint) + next;
