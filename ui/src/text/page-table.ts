import type { PageText, Paragraph, Pointed, Stretch } from './page-text';
import type { TextLine } from './text-line';

/** What stands together and apart from the rest of its row. Its text may have several lines. */
interface Cell {
  text: TextLine;
  lines: number;
  paragraph: Paragraph;
  /** The program knows it for one, by drawn lines or by the amounts around it. */
  isKnown: boolean;
}

/** Of the height of a line: texts with shorter lines are cells, not columns of running text. */
const shortestLine = 12;
/** From line to line, in their heights: what is farther apart belongs to different rows. */
const farthestLine = 1.8;

const figure = /^[^\p{L}]*\p{Nd}[^\p{L}]*$|^\([xX]\)$|^[-–—]$/u;

/** Who points from one cell of a table to another means its row, or its column. */
export class PageTable {
  #cells: Cell[];

  constructor(
    private page: PageText,
    private shape: number,
  ) {
    this.#cells = page.paragraphs.flatMap((paragraph) => {
      const cells: Cell[] = [];
      const isKnown = paragraph.block.kind === 'cell';
      for (const line of paragraph.lines) {
        const texts = line.cells(shape);
        const former = cells.at(-1);
        const goesOn =
          texts.length === 1 &&
          former?.text.isInColumnOf(texts[0]!) &&
          (isKnown ||
            (page.breakBefore(paragraph, line) !== 'author' &&
              former.text.isNextLine(texts[0]!, farthestLine)));
        if (former && goesOn) {
          former.text = former.text.with(texts[0]!);
          former.lines++;
        } else cells.push(...texts.map((text) => ({ text, lines: 1, paragraph, isKnown })));
      }
      return cells;
    });
    this.#cells = this.#cells.flatMap((cell) => this.#figuresIn(cell));
  }

  /** In reading order, with whole words at the ends; none when the places belong to no table. */
  between(...points: Pointed[]): Stretch[] | undefined {
    const letters = points.map((point) => this.page.letterAt(point));
    const [one, other] = letters.map((letter) => this.#cellAt(letter));
    if (!one || !other || one === other || !this.#isOfTable(one) || !this.#isOfTable(other)) return undefined;
    const isRow = one.text.isBeside(other.text);
    if (!isRow && !one.text.isInColumnOf(other.text)) return undefined;
    const texts = isRow ? this.#row(one.text, other.text) : this.#column(one.text, other.text);
    return texts.map((text, index) => {
      const end = letters.findIndex((letter) => letter >= text.start && letter < text.end);
      if (end < 0 || figure.test(this.page.slice(text).trim())) return text;
      const word = this.page.unbrokenAt(letters[end]!, text);
      const pointed = points[end]!;
      return index === 0
        ? { start: Math.max(Math.min(word.start, pointed.start), text.start), end: text.end }
        : { start: text.start, end: Math.min(Math.max(word.end, pointed.end), text.end) };
    });
  }

  /** The one below or above in its column; none while there are other lines of the same text. */
  nextCell(letter: number, step: 1 | -1): TextLine | undefined {
    const cell = this.#cellAt(letter);
    if (!cell || cell.lines > 1 || !this.#isOfTable(cell)) return undefined;
    const { text } = cell;
    const way = text.isNextAtLeft ? -step : step;
    const distance = (other: TextLine) => (other.middle.across - text.middle.across) * way;
    return this.#cells
      .map((other) => other.text)
      .filter((other) => distance(other) > 0 && other.isInColumnOf(text) && !other.isBeside(text))
      .sort((a, b) => distance(a) - distance(b))[0];
  }

  #cellAt(letter: number) {
    return this.#cells.find(({ text }) => letter >= text.start && letter < text.end);
  }

  #isOfTable({ text, lines, isKnown }: Cell) {
    if (!isKnown && lines > 2 && text.lengthInHeights(this.shape, lines) > shortestLine) return false;
    return this.#cells.some((cell) => cell.text !== text && cell.text.isBeside(text));
  }

  #row(one: TextLine, other: TextLine) {
    const texts = this.#inside(one, other, 'along', (text) => text.isBeside(one) || text.isBeside(other)).map(
      (text) => (text === one || text === other ? text : this.#withItsLines(text, one, other)),
    );
    return texts.some((text) => text.isBackwards) ? texts.reverse() : texts;
  }

  /** Lines right above and below belong to the row too, unless the ends have others there. */
  #withItsLines(text: TextLine, one: TextLine, other: TextLine) {
    const index = this.#cells.findIndex((cell) => cell.text === text);
    const goesOn = (near: TextLine, next: Cell | undefined): next is Cell =>
      next !== undefined &&
      next.paragraph === this.#cells[index]!.paragraph &&
      next.text.isInColumnOf(near) &&
      next.text.isNextLine(near, farthestLine) &&
      !this.#cells.some(
        (cell) => cell.text.isBeside(next.text) && (cell.text.isInColumnOf(one) || cell.text.isInColumnOf(other)),
      );
    let whole = text;
    for (let at = index + 1; goesOn(this.#cells[at - 1]!.text, this.#cells[at]); at++)
      whole = whole.with(this.#cells[at]!.text);
    for (let at = index - 1; goesOn(this.#cells[at + 1]!.text, this.#cells[at]); at--)
      whole = this.#cells[at]!.text.with(whole);
    return whole;
  }

  #column(one: TextLine, other: TextLine) {
    const texts = this.#inside(one, other, 'across', (text) => text.isInColumnOf(one) || text.isInColumnOf(other));
    return one.isNextAtLeft ? texts.reverse() : texts;
  }

  #inside(one: TextLine, other: TextLine, way: 'along' | 'across', belongs: (text: TextLine) => boolean) {
    const ends = [one.middle[way], other.middle[way]];
    return this.#cells
      .map(({ text }) => text)
      .filter((text) => text.middle[way] >= Math.min(...ends) && text.middle[way] <= Math.max(...ends))
      .filter(belongs)
      .sort((a, b) => a.middle[way] - b.middle[way]);
  }

  /**
   * Columns of numbers may stand as close to each other as the words of a sentence. Two numbers are
   * two cells where each has a column of its own in the row above or below.
   */
  #figuresIn(cell: Cell): Cell[] {
    if (cell.lines > 1) return [cell];
    const words = this.page.wordsIn(cell.text).map((word) => cell.text.cut(word.start, word.end)!);
    const isFigure = words.map((word) => figure.test(this.page.slice(word).trim()));
    const cuts = words.filter(
      (word, index) =>
        index > 0 && isFigure[index - 1] && isFigure[index] && this.#haveColumns(words[index - 1]!, word),
    );
    if (cuts.length === 0) return [cell];
    const starts = [cell.text.start, ...cuts.map(({ start }) => start)];
    return starts.map((start, index) => ({
      ...cell,
      text: cell.text.cut(start, starts[index + 1] ?? cell.text.end)!,
    }));
  }

  #haveColumns(one: TextLine, other: TextLine) {
    const near = this.#cells.map(({ text }) => text).filter((text) => one.isNextLine(text, 3));
    const only = (a: TextLine, b: TextLine) => near.filter((text) => text.isInColumnOf(a) && !text.isInColumnOf(b));
    const others = only(other, one);
    return only(one, other).some((text) => others.some((next) => next.isBeside(text)));
  }
}
