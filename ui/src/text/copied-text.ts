import type { PageText } from './page-text';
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
  placesOf,
  stepsBetween,
} from './table-cells';
import { type TextLine, isBlank } from './text-line';

/** What was filled in or typed among the words of a line, and the character that it stands before. */
interface Answer {
  place: number;
  paragraph: Paragraph;
}

/** Chinese and Japanese sentences have no blanks, nor do they get one where a line ends. */
const hasNoBlanks = /^[\p{Ideographic}\u3001-\u30FF\uFF01-\uFF1F]/u;

const joinedLines = (line: string, joint: string, next: string) =>
  line + (joint === ' ' && (hasNoBlanks.test([...line].at(-1) ?? '') || hasNoBlanks.test(next)) ? '' : joint) + next;

/** Between texts of one line; without end between others. */
function gapBetween(one?: Paragraph, other?: Paragraph) {
  const [a, b] = [one?.lines[0]?.rect, other?.lines[0]?.rect];
  if (!a || !b || Math.abs(a.y + a.height / 2 - b.y - b.height / 2) > Math.max(a.height, b.height) / 2) return Infinity;
  return Math.max(b.x - a.x - a.width, a.x - b.x - b.width);
}

/** How the text of a page reads elsewhere. */
class CopiedText {
  #places: Places;
  #answers: Answer[];
  /** In small letters; only asked for where words are broken. */
  #whole?: string;

  constructor(private page: PageText) {
    this.#places = placesOf(page.paragraphs);
    this.#answers = page.paragraphs.flatMap((paragraph, index) => {
      const { beforeCharacter } = paragraph.block;
      const next = page.paragraphs.slice(index).find(({ block }) => block.editable);
      return next && beforeCharacter > 0 ? [{ place: next.start + beforeCharacter, paragraph }] : [];
    });
  }

  copy(...stretches: Stretch[]): string {
    const answers = this.#answersIn(...stretches).map(({ paragraph }) => paragraph);
    const parts = stretches.flatMap((stretch) =>
      this.page.paragraphsIn(stretch).flatMap((paragraph) => {
        if (answers.includes(paragraph)) return [];
        const text = this.#flowing(paragraph, stretch);
        return { paragraph, text: stretches.length > 1 ? text.trim() : text };
      }),
    );
    const isOneLine = (paragraph: Paragraph) => stretches.length > 1 || isInOneLine(paragraph, this.page.paragraphs);
    // Whoever takes one cell alone keeps its paragraphs.
    const isOneCell = parts.every(({ paragraph }) => areInOneCell(parts[0]!.paragraph, paragraph));
    const isRow = (index: number) => {
      if (isOneCell) return false;
      const [one, next] = [parts[index - 1]?.paragraph, parts[index]?.paragraph];
      if (!one || !next || !isOneLine(one) || !isOneLine(next)) return false;
      const isOfRow = areInOneCell(one, next) && this.page.paragraphs.some((other) => areBeside(other, one));
      return isOfRow || isNextInRow(one, next);
    };
    const places = this.#places;
    const empty = columnsBefore(
      parts.map(({ paragraph }) => paragraph),
      places,
    );
    // A sentence may go on in the next column, or on the other side of a picture.
    const goesOn = (index: number) => {
      const [before, { paragraph, text }] = [parts[index - 1]?.paragraph, parts[index]!];
      return before?.block.flowsOn.at(-1) && paragraph.block.kind === 'running' && /^\p{Ll}/u.test(text);
    };
    // What is chosen is said of the nearest words.
    const ticks = (tick: number, words: number, others: number) => {
      const [one, near, far] = [tick, words, others].map((index) => parts[index]?.paragraph);
      return /^[✔☐]$/.test(parts[tick]?.text.trim() ?? '') && gapBetween(one, near) < gapBetween(one, far);
    };
    // Names and what they are stand below each other as well.
    const paragraphBegin = (index: number) => (/,\s*$/.test(parts[index - 1]!.text) ? ' ' : '\n');
    return parts
      .map(({ paragraph, text }, index) => {
        const begin = index > 0 ? '\n' : '';
        const isTicked = ticks(index - 1, index, index - 2) || ticks(index, index - 1, index + 1);
        if (isTicked || goesOn(index)) return ' ' + text.trimStart();
        const isCell = parts.length > 1 && isOfTable(paragraph, this.page.paragraphs);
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
      const part = this.#read({ start: Math.max(line.start, start), end: Math.min(line.end, end) }, { start, end });
      if (!part) continue;
      const isNewLine = former !== undefined && part.startsWith('\n');
      const text = part.replace(/^\n/, '');
      const breaks = isNewLine ? this.page.breakBefore(paragraph, line) : 'none';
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
    this.#whole ??= this.page.characters.join('').toLowerCase();
    const isOwn = this.#whole.includes(word.toLowerCase());
    return (isOwn ? broken : broken.slice(0, -1)) + rest;
  }

  /** Without the letters that the page cuts off, as cells that are too narrow do: they have empty boxes. */
  #seen({ start, end }: Stretch) {
    const isSeen = (character: string, index: number) => {
      const box = this.page.boxes[start + index];
      return isBlank(character) || !box || box.width > 0 || box.height > 0;
    };
    return this.page.characters.slice(start, end).filter(isSeen).join('');
  }

  /** The same with the answers among them, such as the ticks of "☐ yes ☐ no". */
  #read({ start, end }: Stretch, selected: Stretch) {
    let read = '';
    let from = start;
    for (const { place, paragraph } of this.#answersIn(selected)) {
      if (place <= start || place > end) continue;
      const words = this.#seen(paragraph).trim();
      const before = (read + this.#seen({ start: from, end: place })).trimEnd();
      read = `${before}${words.includes('\n') ? '\n' : ' '}${words} `;
      from = place;
    }
    const rest = this.#seen({ start: from, end });
    return read + (from === start ? rest : rest.trimStart());
  }

  #answersIn(...stretches: Stretch[]) {
    return this.#answers.filter(({ place }) => stretches.some(({ start, end }) => start < place && place < end));
  }
}

const known = new WeakMap<PageText, CopiedText>();

/** As it is pasted: a line for each paragraph, a tab between the cells of a row. */
export function copiedText(page: PageText, ...stretches: Stretch[]): string {
  let copied = known.get(page);
  if (!copied) known.set(page, (copied = new CopiedText(page)));
  return copied.copy(...stretches);
}
