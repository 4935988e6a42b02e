import type { TypedLine, TypedLines, TypedText } from '../../bridge/text';
import { familyOf } from '../../fonts/program-fonts';
import { type Piece, part } from './edited-text';

// The engine sets the lines; here its texts find their letters in what is typed, and the web view is
// told how to show them so.

/** A piece of a paragraph as it is typed into: what makes it stand where the page will show it. */
export interface SetPiece extends Piece {
  family: string;
  letters: ReadonlySet<string>;
  /** Of its letters. All lengths are points. */
  size: number;
  /** What people choose: that of its line, where raised letters are smaller. */
  lineSize: number;
  /** Room before it, also negative. */
  shift: number;
  /** How far below the first line. */
  baseline: number;
  wordSpacing: number;
  letterSpacing: number;
  /** From the first column to the one that it stands in. */
  aside: number;
  /** It goes to the next page. */
  isOverleaf?: boolean;
}

/** What stands for the ends of lines, and blanks: only the other letters are the same for the engine. */
const signs = /[\s\u200b\u00ad]/;

interface Found extends TypedText {
  /** Where it begins in what is typed. */
  place: number;
  line: number;
  baseline: number;
  /** The line before it ends with a hyphen that only breaks a word. */
  isBehindHyphen: boolean;
}

/** None when the two are not the same text. */
function findTexts(content: string, lines: readonly TypedLine[]): Found[] | undefined {
  const found: Found[] = [];
  let place = 0;
  let hasHyphen = false;
  for (const [line, { baseline, texts }] of lines.entries()) {
    if (texts[0] && texts.every(({ text }) => [...text].every((letter) => signs.test(letter)))) {
      // An empty line: people are about to type there.
      const begin = line > 0 ? content.indexOf('\n', place) + 1 : 0;
      if (begin === 0 && line > 0) continue;
      found.push({ ...texts[0], place: begin, line, baseline, isBehindHyphen: false });
      place = begin;
      continue;
    }
    for (const text of texts) {
      const isBehindHyphen = hasHyphen;
      let begin: number | undefined;
      hasHyphen = false;
      for (const letter of text.text) {
        if (signs.test(letter)) continue;
        let mayBreak = false;
        for (; place < content.length && signs.test(content[place]!); place++)
          mayBreak ||= content[place] === '\u00ad';
        if (letter === '-' && mayBreak && content[place] !== '-') {
          hasHyphen = true;
          continue;
        }
        if (!content.startsWith(letter, place)) return undefined;
        begin ??= place;
        place += letter.length;
      }
      if (begin === undefined) continue;
      // Blanks in front are its own.
      for (let blanks = /^ */.exec(text.text)![0].length; blanks > 0 && content[begin - 1] === ' '; blanks--) begin--;
      found.push({ ...text, place: begin, line, baseline, isBehindHyphen });
    }
  }
  // More may have been typed since.
  return [...content.slice(place)].every((letter) => signs.test(letter)) ? found : undefined;
}

const measuring = document.createElement('canvas').getContext('2d')!;
// Large, as the web view rounds the width of every letter to whole pixels.
const measuredSize = 2000;

export const familyFor = ({ changes, family }: SetPiece) =>
  changes.fontFamily ? familyOf(changes.fontFamily) : family;

function widthOf(piece: SetPiece, text: string) {
  const { size, changes } = piece;
  const weight = changes.bold && changes.fontFamily ? 700 : 400;
  measuring.font = `${weight} ${measuredSize}px ${familyFor(piece)}`;
  const seen = text.replace(/[\u200b\u00ad\n]/g, '');
  return (measuring.measureText(seen).width * size) / measuredSize;
}

const isJoined = /\p{Script=Arabic}/u;

const lookOf = (piece: SetPiece) =>
  [familyFor(piece), piece.size, piece.changes.bold].join();

/** Letters that look alike are measured together, as some are drawn otherwise beside each other. */
function naturalWidth(pieces: readonly SetPiece[]) {
  let width = 0;
  for (let first = 0, end = 0; first < pieces.length; first = end) {
    const piece = pieces[first]!;
    let text = '';
    for (const look = lookOf(piece); end < pieces.length && lookOf(pieces[end]!) === look; end++)
      text += pieces[end]!.text;
    width += widthOf(piece, text);
  }
  return width;
}

/** The pieces as these lines show them, cut where that differs. `left` is the edge of the field. */
export function setLines(pieces: readonly SetPiece[], set: TypedLines, left: number) {
  const lines = set.columns.flat();
  const inColumn = set.columns[0]!.length;
  const onPage = lines.length - set.columns.at(-1)!.length + set.here;
  const content = pieces.map(({ text }) => text).join('');
  const found = findTexts(content, lines);
  if (!found) return undefined;
  let end = left;
  return found.flatMap((text, index) => {
    const former = found[index - 1];
    const from = former ? text.place : 0;
    const next = found[index + 1]?.place ?? content.length;
    const { size, lineSize } = text;
    const own = part(pieces, from, next).map((piece) => ({ ...piece, size, lineSize }));
    const core = content.slice(from, next).replace(/[\s\u200b\u00ad]+$/, '');
    const isNewLine = former !== undefined && former.line !== text.line;
    if (isNewLine) end = left;

    const inner = part(own, 0, core.length);
    const natural = naturalWidth(inner);
    const aside = text.line < inColumn ? 0 : lines[text.line]!.texts[0]!.start - left;
    const letters = [...core.replace(/[\u200b\u00ad]/g, '')].length;
    const blanks = core.split(/[ \u00a0]/).length - 1;
    const stretch = text.width - natural - text.letterSpacing * letters;
    // Blanks may be wide, but never vanish: what takes less room than here does so letter by letter.
    // Arabic letters join each other only without room between them.
    const isInBlanks = blanks > 0 && (stretch > 0 || isJoined.test(core));
    const wordSpacing = isInBlanks ? stretch / blanks : 0;
    const letterSpacing = text.letterSpacing + (isInBlanks || letters === 0 ? 0 : stretch / letters);

    const shift = text.start - aside - end;
    const outer = part(own, core.length, Infinity);
    const behind = outer.reduce((sum, piece) => sum + widthOf(piece, piece.text), 0);
    const outerBlanks = content.slice(from + core.length, next).replace(/[\u200b\u00ad\n]/g, '').length;
    end = text.start - aside + text.width + behind + outerBlanks * (wordSpacing + letterSpacing);
    // Behind a line feed there is a new line anyway.
    const isBroken = isNewLine && !content.slice(former.place, from).includes('\n');
    const newLine = isBroken ? (text.isBehindHyphen ? 'hyphen' : 'plain') : undefined;
    const baseline = text.baseline - text.rise;
    return own.map((piece, at) => ({
      ...piece,
      ...(at === 0 ? { shift, newLine } : { shift: 0, newLine: undefined }),
      baseline,
      wordSpacing,
      letterSpacing,
      aside,
      isOverleaf: text.line >= onPage,
    }) as SetPiece);
  });
}
