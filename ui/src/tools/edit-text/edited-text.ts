import type { EditRun, FontFamily, Replaced, RgbaColor, TextRun } from '../../bridge/text';

/** What was changed of the looks of some letters. */
export interface Changes {
  color?: RgbaColor;
  fontSize?: number;
  bold?: boolean;
  italic?: boolean;
  fontFamily?: FontFamily;
}

/**
 * Stands for the end of a line that the text reached for want of room: as a blank, in a word, or with
 * the hyphen that is seen only while the line ends there.
 */
export type Break = ' ' | '\u200b' | '\u00ad';

/** Letters that look the same. */
export interface Piece {
  text: string;
  /** The document's text that they come from, or stand beside. */
  run: TextRun;
  changes: Changes;
  /** Then `text` begins with it. */
  break?: Break;
  /** Room before it, in points. */
  shift?: number;
  /** The line before it is full, and may end with a hyphen that is no letter of the text. */
  newLine?: 'plain' | 'hyphen';
}

/** It stands behind others now, wherever it stood before. */
const within = { break: undefined, shift: 0, newLine: undefined };

const beginsLine = ({ text, break: sign }: Piece) => sign !== undefined && text.startsWith(sign);

/** The text as commands take it: a run for each change of the looks, with the lines as they were. */
export function toRuns(pieces: readonly Piece[]): EditRun[] {
  const runs: EditRun[] = [];
  for (const piece of pieces) {
    const lineEnd = piece.break === '\u00ad' ? '-\n' : '\n';
    const text = beginsLine(piece) ? lineEnd + piece.text.slice(1) : piece.text;
    const looks = looksOf(piece);
    const last = runs.at(-1);
    if (last && JSON.stringify({ ...last, text: '' }) === JSON.stringify({ ...looks, text: '' }))
      last.text += text;
    else runs.push({ ...looks, text });
  }
  return runs.length > 0 ? runs : [{ ...unchanged, text: '' }];
}

/**
 * What of each of the document's texts was replaced, and with what: new letters look like those in
 * whose place they stand, or else like the ones before them.
 */
export function replacedIn(runs: readonly TextRun[], pieces: readonly Piece[]): Replaced[] {
  const texts = new Map(runs.map((run) => [run, '']));
  let former = runs[0]!;
  const add = (run: TextRun, text: string) => texts.set(run, texts.get(run)! + text);
  for (const piece of pieces) {
    const isLineEnd = beginsLine(piece);
    if (isLineEnd && piece.break === '\u00ad') add(former, '-');
    add(piece.run, isLineEnd ? '\n' + piece.text.slice(1) : piece.text);
    former = piece.run;
  }
  const replaced: Replaced[] = [];
  let [oldPlace, place] = [0, 0];
  for (const [run, text] of texts) {
    const [old, present] = [[...run.text], [...text.normalize()]];
    const least = Math.min(old.length, present.length);
    let [first, last] = [0, 0];
    while (first < least && old[first] === present[first]) first++;
    while (last < least - first && old.at(-1 - last) === present.at(-1 - last)) last++;
    // Put in front of a text, letters would pass for those of the one before it.
    if (first === 0 && last === old.length && last > 0 && last < present.length) last--;
    if (old.length + present.length > 2 * (first + last))
      replaced.push([oldPlace + first, oldPlace + old.length - last, place + first, place + present.length - last]);
    oldPlace += old.length;
    place += present.length;
  }
  return replaced;
}

/** Where a text differs from the former one, after typing that has left the caret there. */
function difference(former: string, text: string, caret: number) {
  const most = Math.min(former.length, text.length);
  let behind = 0;
  while (behind < Math.min(most, text.length - caret) && former.at(-1 - behind) === text.at(-1 - behind))
    behind++;
  let start = 0;
  while (start < most - behind && former[start] === text[start]) start++;
  return { start, end: former.length - behind, typed: text.slice(start, text.length - behind) };
}

/** Whether more than the end of a line is to be seen of it. */
const showsLetters = ({ text }: Piece) => /[^\s\u200b\u00ad]/.test(text);

/** Whether the same letters look the same in both, however they are cut into pieces. */
export function areAlike(pieces: readonly Piece[], others: readonly Piece[]) {
  const letters = (list: readonly Piece[]) =>
    list.flatMap((piece) => Array.from(piece.text, (letter) => ({ letter, piece })));
  const [all, otherLetters] = [letters(pieces), letters(others)];
  const isSame = ({ letter, piece }: (typeof all)[number], index: number) => {
    const other = otherLetters[index]!;
    const looksSame = piece.run === other.piece.run && piece.changes === other.piece.changes;
    return letter === other.letter && looksSame;
  };
  return all.length === otherLetters.length && all.every(isSame);
}

/** The first text of the document of which no letter is left. */
export const firstGone = <Some extends Piece>(former: readonly Some[], present: readonly Some[]) =>
  former.find((piece) => showsLetters(piece) && !present.some(({ run }) => run === piece.run));

/**
 * The pieces once people have typed: the text is this now, and the caret there. New letters look like
 * the first that they replace, or else like the one before them, as in any other program. `gone` was
 * deleted right there before: whoever deletes a name to write another wants that to look like it.
 */
export function retyped<Some extends Piece>(
  pieces: readonly Some[],
  text: string,
  caret: number,
  gone?: Some,
): Some[] {
  const { start, end, typed } = difference(pieces.map((piece) => piece.text).join(''), text, caret);
  const before = part(pieces, 0, start);
  const replaced = part(pieces, start, end);
  const [next, ...behind] = part(pieces, end, Infinity);
  const rest = next ? [next, ...behind] : [];
  if (!typed) return [...before, ...rest];
  const like = replaced.find(showsLetters) ?? replaced[0] ?? gone;
  if (like) return [...before, { ...like, text: typed, break: undefined }, ...rest];
  const last = before.at(-1);
  const beginsLine = !last || last.text.endsWith('\n') || last.text === last.break;
  if (next && beginsLine) return [...before, { ...next, text: typed + next.text }, ...behind];
  return last ? [...before, { ...last, text: typed, ...within }, ...rest] : [];
}

/**
 * Where typing goes on at the end of a line. The web view puts the caret behind the blank that the
 * line was broken at, and so right before the next word.
 */
export function endOfLine(text: string, place: number): number {
  if (/^(\s|$)/.test(text.slice(place))) return place;
  return text.slice(0, place).replace(/ ?\u200b?$/, '').length;
}

const words = new Intl.Segmenter(undefined, { granularity: 'word' });

/** What a repeated press on a letter selects: its word, or all up to where its author began a new line. */
export function stretchAround(text: string, letter: number, unit: 'word' | 'paragraph') {
  const at = Math.min(Math.max(letter, 0), text.length - 1);
  if (unit === 'word') {
    const { index = 0, segment = '' } = words.segment(text).containing(at) ?? {};
    return { start: index, end: index + segment.length };
  }
  const end = text.indexOf('\n', at);
  return { start: text.lastIndexOf('\n', at - 1) + 1, end: end < 0 ? text.length : end };
}

const unchanged: EditRun = { text: '', color: null, fontSize: null, fontFlags: null, fontFamily: null };

function looksOf({ run, changes }: Piece): EditRun {
  const { color = null, fontSize = null, bold, italic, fontFamily = null } = changes;
  const isStyled = bold !== undefined || italic !== undefined;
  const { fontFlags } = run;
  const flags = { ...fontFlags, bold: bold ?? fontFlags.bold, italic: italic ?? fontFlags.italic };
  return { ...unchanged, color, fontSize, fontFlags: isStyled ? flags : null, fontFamily };
}

/** From one place up to another. */
export function part<Some extends Piece>(pieces: readonly Some[], from: number, to: number): Some[] {
  let end = 0;
  return pieces.flatMap((piece) => {
    const start = end;
    end += piece.text.length;
    const text = piece.text.slice(Math.max(from - start, 0), Math.max(to - start, 0));
    if (text === '') return [];
    return from <= start ? { ...piece, text } : { ...piece, text, ...within };
  });
}

/** The web view shows an empty last line only where another line feed follows, which nobody has typed. */
export function withoutLastFeed<Some extends Piece>(pieces: readonly Some[]): Some[] {
  const text = pieces.map((piece) => piece.text).join('');
  return part(pieces, 0, text.endsWith('\n') ? text.length - 1 : text.length);
}

/** For a page whose lines end elsewhere by now. */
export const withoutBreaks = (pieces: readonly Piece[]): Piece[] =>
  pieces.map((piece) => ({ ...piece, text: piece.text.replace(/[\u200b\u00ad]/g, ''), break: undefined }));

/** Changes the looks of the letters from one place up to another. */
export function restyled<Some extends Piece>(
  pieces: readonly Some[],
  from: number,
  to: number,
  changes: Changes,
): Some[] {
  const styled = part(pieces, from, to).map((piece) => ({
    ...piece,
    changes: { ...piece.changes, ...changes },
  }));
  return [...part(pieces, 0, from), ...styled, ...part(pieces, to, Infinity)];
}
