import type { Rect } from '../bridge/boxes';
import { around, holdsPoint } from '../viewer/places';
import { type FindMatch, type TextBlock, isScanned } from '../bridge/text';
import { type Piece, holdsSentences, pieceAt, piecesBetween, piecesOf } from './dragged-cells';
import type { Paragraph, Stretch } from './paragraph';
import { nextCell } from './table-cells';
import { SlantedBand } from './slanted-band';
import { type TextLine, isBlank, linesOf } from './text-line';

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
  readonly characters: string[] = [];
  /** None for those that are not on the page. */
  readonly boxes: (Rect | undefined)[] = [];
  /** What people read as one: along level lines, and along upright ones. */
  #pieces: (readonly Piece[])[] = [];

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
          this.characters.push(character);
          this.boxes.push(charBoxes[index - withoutBox]);
        }
      }
      const lines = linesOf(this.characters, this.boxes, start, this.length, shape);
      const slanted = lines.find(({ band }) => band);
      const band = slanted && SlantedBand.around(lines.flatMap(({ letters }) => letters), slanted.letters, shape);
      this.paragraphs.push({ start, end: this.length, block, lines, band });
    }
  }

  get length() {
    return this.characters.length;
  }

  slice({ start, end }: Stretch) {
    return this.characters.slice(start, end).join('');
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
    for (const [place, box] of this.boxes.entries()) {
      if (!box || !holdsPoint(area, box.x + box.width / 2, box.y + box.height / 2)) continue;
      if (found && last !== place - 1) found += ' ';
      found += this.characters[place];
      last = place;
    }
    return found.replace(/\s+/g, ' ').trim();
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
  recognizedWord(character: number) {
    const paragraph = this.paragraphs.find(({ start, end }) => character >= start && character < end);
    if (!paragraph) return undefined;
    let end = paragraph.start;
    for (const run of paragraph.block.runs) {
      const start = end;
      end += [...run.text].length;
      if (character >= end) continue;
      if (!isScanned(run)) return undefined;
      const boxes = this.boxes.slice(start, end).filter((box) => box !== undefined);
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
    const isWord = !isBlank(this.characters[character]);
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
      const isWord = (character: number) => !holdsSentences(piece) && !isBlank(this.characters[character]);
      if (place && piece === first) {
        for (start = Math.max(place.start, start); start > piece.start && isWord(start - 1); ) start--;
      } else if (place) {
        for (end = Math.min(place.end, end); end < piece.end && isWord(end); ) end++;
      }
      return { start, end };
    });
  }

  paragraphsIn({ start, end }: Stretch): Paragraph[] {
    return this.paragraphs.filter((paragraph) => paragraph.start < end && paragraph.end > start);
  }

  /** One rectangle for each line: as long as the stretch, as high as the line. */
  rects(...stretches: Stretch[]): Rect[] {
    return stretches.flatMap((stretch) =>
      this.paragraphsIn(stretch).flatMap(({ lines }) =>
        lines.flatMap((line) => line.part(stretch.start, stretch.end) ?? []),
      ),
    );
  }

  /** Why a line begins where it does: in a word, for want of room, or because its author said so. */
  breakBefore({ lines, block }: Paragraph, line: TextLine): 'none' | 'word' | 'room' | 'author' {
    const index = lines.indexOf(line);
    const isNewLine = ({ start }: TextLine) => this.characters[start] === '\n';
    if (index <= 0 || !isNewLine(line)) return 'none';
    const isInWord =
      /\p{L}[-\u00AD\u2010]$/u.test(this.slice(lines[index - 1]!)) && /^\n\p{Ll}/u.test(this.slice(line));
    if (isInWord) return 'word';
    return block.flowsOn[lines.slice(0, index).filter(isNewLine).length] ? 'room' : 'author';
  }
}
