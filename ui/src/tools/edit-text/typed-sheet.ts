import type { TextEdit, TypedLines } from '../../bridge/text';
import { newElement } from '../../widgets/element';
import { part } from './edited-text';
import { type SetPiece, familyFor, setLines } from './set-lines';

const points = (number: number) => `calc(${number} * var(--point))`;
/**
 * The web view begins letters and lines on whole pixels, and small text would grow longer than it is on
 * the page. So it is laid out large, and shown in its own size.
 */
const enlargement = 32;
const enlarged = (number: number) => points(number * enlargement);

const lightness = (rgb: string) => rgb.match(/\d+/g)!.reduce((sum, part) => sum + Number(part), 0);

const ways = { leftEdge: 'left', middle: 'center', rightEdge: 'right', justified: 'left' };

/** A text in its lines, where the page will have them, with the field that people type it into. */
export class TypedSheet {
  readonly element = newElement('div', { className: 'typed-sheet' });
  readonly field = newElement('div', { className: 'paragraph-text' });
  /** What other texts of the page will show in their columns, once words have passed between them. */
  #beside = newElement('div', { className: 'next-columns', ariaHidden: 'true' });
  #room: TypedLines['room'] = [0, 0];
  #count = 1;
  /** From line to line. All lengths are points. */
  #pitch: number;

  constructor(
    private size: number,
    /** How wide the text was. */
    private width: number,
    family: string,
    direction: string,
    private ground: string,
  ) {
    this.#pitch = size;
    this.element.dir = direction;
    this.element.style.fontFamily = family;
    this.element.style.fontSize = enlarged(size);
    this.element.style.setProperty('--enlargement', String(enlargement));
    this.element.style.setProperty('--ground', ground);
    this.element.append(this.field, this.#beside);
  }

  /** The pieces in these lines; none when they are those of another text. */
  set(pieces: readonly SetPiece[], set: TypedLines) {
    const { columns, here, room } = set;
    const lines = columns[0]!;
    const texts = lines.flatMap((line) => line.texts);
    const left = Math.min(0, ...texts.map(({ start }) => start));
    const placed = setLines(pieces, set, left);
    if (!placed) return undefined;
    this.#room = room;
    this.#count = columns.length > 1 ? lines.length : here;
    // A line alone must not hide those that stand close above and below it.
    this.#pitch = lines.length > 1 ? lines.at(-1)!.baseline / (lines.length - 1) : this.size;
    const right = Math.max(this.width, ...texts.map(({ start, width }) => start + width));
    this.element.classList.remove('loose');
    const { style } = this.element;
    style.lineHeight = enlarged(this.#pitch);
    // Fonts for typing are one em high, four fifths of it above the baseline.
    style.top = points(-(this.#pitch - this.size) / 2 - 0.8 * this.size);
    style.insetInlineStart = points(left);
    style.setProperty('--leading', enlarged(this.#pitch - this.size));
    this.field.style.textAlign = '';
    this.field.style.minWidth = enlarged(right - left);
    // The frame of several lines stays as wide as they are until the engine has set them anew.
    this.field.style.maxWidth = lines.length > 1 ? this.field.style.minWidth : '';
    // What stands in other columns takes no room in this one.
    this.field.style.height = columns.length > 1 ? enlarged(this.#pitch * this.#count) : '';
    return placed;
  }

  /** Whose lines nobody knows, or has room for, stays in its column and scrolls there. */
  loosen(alignment: NonNullable<TextEdit['alignment']> | 'justified') {
    this.element.classList.add('loose');
    this.element.style.insetInlineStart = points(this.#room[0]);
    const { style } = this.field;
    style.textAlign = ways[alignment];
    style.minWidth = style.maxWidth = enlarged(this.#room[1] - this.#room[0]);
    style.height = enlarged(this.#pitch * this.#count);
  }

  /** `typed` of the letters stand in the field: the others belong to texts in the next columns. */
  showBeside(pieces: readonly SetPiece[], typed: number) {
    const others = part(pieces, typed, Infinity).length;
    const spans = others > 0 ? this.spansOf(pieces) : [];
    for (const span of spans.slice(0, -others)) span.className += ' in-field';
    this.#beside.replaceChildren(...spans);
  }

  spansOf(pieces: readonly SetPiece[]) {
    let line = 0;
    return pieces.map((piece) => {
      const { run, changes, newLine, baseline } = piece;
      const { color = run.color, fontFamily, bold, italic } = changes;
      const span = newElement('span', { className: newLine ? `new-line ${newLine}` : '' });
      span.classList.toggle('overleaf', piece.isOverleaf ?? false);
      if (newLine) line++;
      // The room before a line stands behind the end of the one above.
      const letters = newLine ? span.appendChild(document.createElement('span')) : span;
      letters.textContent = piece.text;
      letters.style.marginInlineStart = enlarged(piece.shift);
      span.style.fontFamily = familyFor(piece);
      span.style.fontSize = enlarged(piece.size);
      span.style.color = `rgb(${color.r} ${color.g} ${color.b})`;
      span.classList.toggle('light', lightness(span.style.color) > lightness(this.ground));
      // The font itself is bold or slanted already where the document's is.
      if (bold && (fontFamily || !run.fontFlags.bold)) span.style.fontWeight = '700';
      if (italic && (fontFamily || !run.fontFlags.italic)) span.style.fontStyle = 'italic';
      // Typed lines are evenly spaced.
      span.style.top = enlarged(baseline - line * this.#pitch);
      span.style.insetInlineStart = enlarged(piece.aside);
      span.style.wordSpacing = enlarged(piece.wordSpacing);
      span.style.letterSpacing = enlarged(piece.letterSpacing);
      line += piece.text.split('\n').length - 1;
      return span;
    });
  }
}
