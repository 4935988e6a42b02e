import type { Rect } from '../bridge/boxes';
import type { Paragraph } from './page-text';
import { areBeside } from './table-cells';

/**
 * What people read as one: a cell that lines are drawn around, a sentence over several lines, or one line
 * of anything else.
 */
export interface Piece {
  paragraph: Paragraph;
  start: number;
  end: number;
  /** Along the lines of the text and across them. */
  along: Extent;
  across: Extent;
}

interface Extent {
  from: number;
  to: number;
}

const meet = (a: Extent, b: Extent) => a.from < b.to && b.from < a.to;
const united = (a: Extent, b: Extent): Extent => ({ from: Math.min(a.from, b.from), to: Math.max(a.to, b.to) });
const length = ({ from, to }: Extent) => to - from;

/** Whether most of one of them lies beside the other. */
const share = (a: Extent, b: Extent) =>
  Math.min(a.to, b.to) - Math.max(a.from, b.from) > 0.4 * Math.min(length(a), length(b));

const isBeside = (one: Piece, other: Piece) => share(one.across, other.across) && !meet(one.along, other.along);

export const holdsSentences = ({ paragraph }: Piece) => ['running', 'item'].includes(paragraph.block.kind);

function extents({ x, y, width, height }: Rect, isUpright: boolean) {
  const [level, upright] = [
    { from: x, to: x + width },
    { from: y, to: y + height },
  ];
  return isUpright ? { along: upright, across: level } : { along: level, across: upright };
}

export function piecesOf(paragraph: Paragraph, isUpright: boolean): Piece[] {
  const { lines, block } = paragraph;
  const pieces: Piece[] = [];
  let goesOn = false;
  for (const [index, line] of lines.entries()) {
    const own = extents(line.rect, isUpright);
    const last = pieces.at(-1);
    if (last && goesOn) {
      last.end = line.end;
      last.along = united(last.along, own.along);
      last.across = united(last.across, own.across);
    } else {
      pieces.push({ paragraph, start: line.start, end: line.end, ...own });
    }
    goesOn = block.kind === 'cell' || block.flowsOn[index] === true;
  }
  return pieces;
}

export const pieceAt = (pieces: readonly Piece[], letter: number) =>
  pieces.find(({ end }) => letter < end) ?? pieces.at(-1);

/** A cell that reaches over two rows stands between their texts. */
function areOnOneRow(one: Piece, other: Piece) {
  const isWhole = ({ paragraph, start, end }: Piece) => start === paragraph.start && end === paragraph.end;
  const areCells = isWhole(one) && isWhole(other) && areBeside(one.paragraph, other.paragraph);
  return share(one.across, other.across) || (areCells && !meet(one.along, other.along));
}

/** All that a column holds, starting from this part of it. None when it would hold things side by side. */
function columnAround(part: Extent, pieces: readonly Piece[]): Piece[] | undefined {
  let column = part;
  let found: Piece[] = [];
  for (;;) {
    const now = pieces.filter(({ along }) => meet(along, column));
    if (now.some((one) => now.some((other) => isBeside(one, other)))) return undefined;
    if (now.length === found.length) return found;
    found = now;
    column = now.map(({ along }) => along).reduce(united, column);
  }
}

/**
 * Who points from one piece of a page to another means what stands between them in a row, or in their
 * column. None where all that lies between them is one text, to be read from the first to the last.
 */
export function piecesBetween(one: Piece, other: Piece, all: readonly Piece[]): Piece[] | undefined {
  if (one === other) return undefined;
  const isText = holdsSentences(one) || holdsSentences(other);
  if (areOnOneRow(one, other)) return isText ? undefined : rowBetween(one, other, all);
  const between = united(one.across, other.across);
  const near = all.filter(({ across }) => share(across, between));
  const hasColumns = near.some((piece) => near.some((next) => isBeside(piece, next)));
  if (!hasColumns) return undefined;
  const narrower = length(one.along) < length(other.along) ? one.along : other.along;
  const common = meet(one.along, other.along) ? narrower : united(one.along, other.along);
  const column = columnAround(common, near);
  // Read from the first to the last, sentences keep their ends.
  const isWhole = column?.length === Math.abs(all.indexOf(one) - all.indexOf(other)) + 1;
  if (column) return isText && isWhole ? undefined : column;
  // A title stands above a table, and is no part of it.
  const isCell = (piece: Piece) => all.some((next) => isBeside(piece, next));
  if (isText || !isCell(one) || !isCell(other)) return undefined;
  return near.filter(({ along }) => meet(along, common));
}

/** Cells of several lines stand beside all that shares one of these. */
function rowBetween(one: Piece, other: Piece, all: readonly Piece[]) {
  const between = united(one.along, other.along);
  const common = length(one.across) <= length(other.across) + 1e-6 ? one.across : other.across;
  const row = all.filter(
    (piece) => piece === one || piece === other || (meet(piece.along, between) && share(piece.across, common)),
  );
  const way = row.some(({ paragraph }) => paragraph.block.direction === 'rtl') ? -1 : 1;
  return row.sort((a, b) =>
    meet(a.along, b.along) ? a.across.from - b.across.from : way * (a.along.from - b.along.from),
  );
}
