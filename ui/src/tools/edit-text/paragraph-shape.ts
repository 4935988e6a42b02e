import type { Rect } from '../../bridge/boxes';
import type { TextRun } from '../../bridge/text';
import type { Page } from '../../documents/open-document';
import type { PageText, Paragraph } from '../../text/page-text';
import type { Break, Piece } from './edited-text';
import { inkOf } from './letter-ink';
import type { TypingFont, TypingFonts } from './typing-fonts';

// Everything here is in points, and measured as the text runs: x along its lines, y across them.

/** A piece of a paragraph as it is typed into: what makes it stand where the document shows it. */
export interface ShapedPiece extends Piece {
  family: string;
  letters: ReadonlySet<string>;
  /** Room before it, also negative. */
  shift: number;
  /** How far it stands below its line; above it when negative. */
  drop: number;
  wordSpacing: number;
  letterSpacing: number;
  /** How wide its blanks are. */
  blank: number;
}

interface ParagraphShape {
  /** How far the lines are turned clockwise, and the corner of the paragraph where they begin. */
  angle: 0 | 90 | 180 | 270;
  corner: { x: number; y: number };
  width: number;
  height: number;
  baseline: number;
  pitch: number;
  pieces: ShapedPiece[];
}

const measuring = document.createElement('canvas').getContext('2d')!;
// Large, as the web view rounds the width of every letter to whole pixels.
const measuredSize = 2000;

/** How far a text leads on, and how far its ink reaches up; from the letters' origin. */
function measure(text: string, size: number, family: string) {
  measuring.font = `${measuredSize}px ${family}`;
  const metrics = measuring.measureText(text);
  const scale = size / measuredSize;
  return { above: metrics.actualBoundingBoxAscent * scale, width: metrics.width * scale };
}

/** Where the ink of a text begins and ends along the line. */
function measureInk(text: string, size: number, family: string) {
  const letters = [...text];
  const last = letters.at(-1)!;
  const { width } = measure(text, size, family);
  const beforeLast = width - measure(last, size, family).width;
  return {
    left: inkOf(letters[0]!, family).left * size,
    right: beforeLast + inkOf(last, family).right * size,
    width,
  };
}

/** Blanks may be wider for another reason: only the letters of words tell. */
function letterSpacingOf(
  text: string,
  boxes: readonly (Rect | undefined)[],
  size: number,
  family: string,
) {
  let [stretch, gaps, place] = [0, 0, 0];
  for (const word of text.split(' ')) {
    const length = [...word].length;
    const [first, last] = [boxes[place], boxes[place + length - 1]];
    if (length > 1 && first && last) {
      const ink = measureInk(word, size, family);
      stretch += last.x + last.width - first.x - (ink.right - ink.left);
      gaps += length - 1;
    }
    place += length + 1;
  }
  return gaps > 0 ? stretch / gaps : 0;
}

function angleOf(text: PageText, { lines, block }: Paragraph, page: Page): ParagraphShape['angle'] {
  const line = lines[0];
  if (!line) return 0;
  const boxes: Rect[] = [];
  for (let place = line.start; place < line.end; place++) {
    const box = text.boxOf(place);
    if (box) boxes.push(box);
  }
  const [first, last] = [boxes[0], boxes.at(-1)];
  if (!first || !last) return 0;
  const forward = block.direction === 'rtl' ? -1 : 1;
  const right = (last.x - first.x) * page.width * forward;
  const down = (last.y - first.y) * page.height * forward;
  if (Math.abs(down) > Math.abs(right)) return down > 0 ? 90 : 270;
  return right < 0 ? 180 : 0;
}

/** Turns places on the page into those along and across the lines. */
function localPlaces(page: Page, { x, y, width, height }: Rect, angle: ParagraphShape['angle']) {
  const right = x + width;
  const bottom = y + height;
  const corner = {
    0: { x, y },
    90: { x: right, y },
    180: { x: right, y: bottom },
    270: { x, y: bottom },
  }[angle];
  const toLocal = (rect: Rect): Rect => {
    const [w, h] = [rect.width * page.width, rect.height * page.height];
    const [left, top] = [(rect.x - x) * page.width, (rect.y - y) * page.height];
    const fromRight = (right - rect.x - rect.width) * page.width;
    const fromBottom = (bottom - rect.y - rect.height) * page.height;
    return {
      0: { x: left, y: top, width: w, height: h },
      90: { x: top, y: fromRight, width: h, height: w },
      180: { x: fromRight, y: fromBottom, width: w, height: h },
      270: { x: fromBottom, y: left, width: h, height: w },
    }[angle];
  };
  return { corner, toLocal };
}

const median = (values: number[]) => values.sort((a, b) => a - b)[values.length >> 1];

/** What stands for the end of a line: see `Break`. */
const signs = { author: '\n', room: ' ', word: '\u200b' } as const;

class Shaping {
  #pieces: ShapedPiece[] = [];
  /** For pieces that draw something: their line, and where they stand. */
  #lines = new Map<ShapedPiece, { line: number; baseline: number }>();
  #line = 0;
  /** How far the line has come. */
  #end = 0;

  constructor(
    private text: PageText,
    private paragraph: Paragraph,
    private typing: TypingFonts,
    private toLocal: (rect: Rect) => Rect,
  ) {}

  shape() {
    const { block, start } = this.paragraph;
    let place = start;
    block.runs.forEach((run, index) => {
      const font = this.typing.fonts.get(block.objectIds[index]!);
      const isBroken = this.typing.brokenWords.has(block.objectIds[index - 1]!);
      const flowsOn = this.typing.flowingOn.has(block.objectIds[index]!);
      this.#addRun(run, place, font, flowsOn, isBroken);
      place += [...run.text].length;
    });
    return { pieces: this.#pieces, ...this.#spaceLines() };
  }

  #addRun(run: TextRun, place: number, font: TypingFont | undefined, flowsOn: boolean, isBroken: boolean) {
    const plain: Omit<ShapedPiece, 'text'> = {
      run,
      changes: {},
      family: font?.family ?? 'sans-serif',
      letters: font?.letters ?? new Set(),
      shift: 0,
      drop: 0,
      wordSpacing: 0,
      letterSpacing: 0,
      blank: 0,
    };
    let text = run.text;
    if (text.startsWith('\n')) {
      const line = this.paragraph.lines.find(({ start }) => start === place);
      const isInWord = line && this.text.breakBefore(this.paragraph, line) === 'word';
      const breaks = !flowsOn ? 'author' : isInWord ? 'word' : 'room';
      // Many programs leave the blank at the end of the former line.
      const hasBlank = breaks === 'room' && this.#pieces.at(-1)?.text.endsWith(' ');
      let sign: '\n' | Break = signs[hasBlank ? 'word' : breaks];
      const last = this.#pieces.at(-1);
      if (last && breaks === 'word' && isBroken) {
        last.text = last.text.slice(0, -1);
        sign = '\u00ad';
      }
      this.#pieces.push({ ...plain, text: sign, break: sign === '\n' ? undefined : sign });
      this.#line++;
      this.#end = this.typing.indent;
      text = text.slice(1);
      place++;
    }
    if (text === '') return;
    const boxes = [...text].map((letter, index) => {
      const box = letter === ' ' ? undefined : this.text.boxOf(place + index);
      return box && this.toLocal(box);
    });
    const isLeftToRight = this.paragraph.block.direction === 'ltr';
    const piece = { ...plain, text, ...(isLeftToRight ? this.#spacing(text, boxes, plain) : {}) };
    this.#pieces.push(piece);
    const baselines = [...text].flatMap((letter, index) => {
      const box = boxes[index];
      return box ? box.y + measure(letter, run.size, piece.family).above : [];
    });
    const baseline = median(baselines);
    if (baseline !== undefined) this.#lines.set(piece, { line: this.#line, baseline });
  }

  /** What makes the letters begin and end where they do on the page. */
  #spacing(text: string, boxes: readonly (Rect | undefined)[], { run, family }: Omit<ShapedPiece, 'text'>) {
    const core = text.trim();
    const seen = boxes.filter((box) => box !== undefined);
    const [first, last] = [seen[0], seen.at(-1)];
    if (!first || !last) return {};
    const ink = measureInk(core, run.size, family);
    const blanks = core.split(' ').length - 1;
    const gaps = [...core].length - 1;
    const stretch = gaps > 0 ? last.x + last.width - first.x - (ink.right - ink.left) : 0;
    const letterSpacing = letterSpacingOf(text, boxes, run.size, family);
    const wordSpacing = blanks > 0 ? (stretch - letterSpacing * gaps) / blanks : 0;
    const blank = measure(' ', run.size, family).width + wordSpacing + letterSpacing;
    const start = first.x - ink.left - text.indexOf(core) * blank;
    const shift = start - this.#end;
    const outer = text.length - core.length;
    // Room between letters is also there behind the last one.
    this.#end = start + ink.width + stretch + letterSpacing + outer * blank;
    return { shift, wordSpacing, letterSpacing, blank };
  }

  /** Typed lines are evenly spaced; what stands elsewhere on the page is moved there. */
  #spaceLines() {
    const { size } = this.paragraph.block.runs[0]!;
    const starts: number[] = [];
    for (const { line, baseline } of this.#lines.values()) starts[line] ??= baseline;
    const gaps = starts.slice(1).flatMap((next, index) => next - starts[index]! || []);
    const pitch = median(gaps) ?? size * 1.2;
    const first = starts[0] ?? size;
    for (const [piece, { line, baseline }] of this.#lines) piece.drop = baseline - first - line * pitch;
    return { baseline: first, pitch };
  }
}

export function shapeOf(
  text: PageText,
  paragraph: Paragraph,
  page: Page,
  typing: TypingFonts,
): ParagraphShape {
  const { bbox } = paragraph.block;
  const angle = angleOf(text, paragraph, page);
  const { corner, toLocal } = localPlaces(page, bbox, angle);
  const { width, height } = toLocal(bbox);
  const shape = new Shaping(text, paragraph, typing, toLocal).shape();
  return { angle, corner, width, height, ...shape };
}
