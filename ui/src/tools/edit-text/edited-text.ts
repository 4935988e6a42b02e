import type { EditRun, FontFamily, RgbaColor, TextRun } from '../../bridge/text';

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
}

/** The text as commands take it: a run for each change of the looks, with the lines as they were. */
export function toRuns(pieces: readonly Piece[]): EditRun[] {
  const runs: EditRun[] = [];
  for (const piece of pieces) {
    const isBreak = piece.break !== undefined && piece.text.startsWith(piece.break);
    const lineEnd = piece.break === '\u00ad' ? '-\n' : '\n';
    const text = isBreak ? lineEnd + piece.text.slice(1) : piece.text;
    const looks = looksOf(piece);
    const last = runs.at(-1);
    if (last && JSON.stringify({ ...last, text: '' }) === JSON.stringify({ ...looks, text: '' }))
      last.text += text;
    else runs.push({ ...looks, text });
  }
  return runs.length > 0 ? runs : [{ ...unchanged, text: '' }];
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

/** Changes the looks of the letters from one place up to another. */
export function restyled<Some extends Piece>(
  pieces: readonly Some[],
  from: number,
  to: number,
  changes: Changes,
): Some[] {
  let end = 0;
  return pieces.flatMap((piece) => {
    const start = end;
    end += piece.text.length;
    const first = Math.min(Math.max(from - start, 0), piece.text.length);
    const last = Math.min(Math.max(to - start, 0), piece.text.length);
    if (first >= last) return piece;
    const part = (begin: number, stop: number): Some => ({
      ...piece,
      text: piece.text.slice(begin, stop),
      break: begin === 0 ? piece.break : undefined,
      shift: begin === 0 ? piece.shift : 0,
    });
    const changed = part(first, last);
    changed.changes = { ...piece.changes, ...changes };
    return [part(0, first), changed, part(last, piece.text.length)].filter(({ text }) => text !== '');
  });
}
