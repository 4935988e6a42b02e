import type { Rect } from '../bridge/boxes';
import type { Span } from '../bridge/text';
import type { Paragraph } from './page-text';
import { spansMeet } from './table-cells';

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

/** Letters of the lines above and below may reach a little into a line. */
const share = (a: Extent, b: Extent) =>
  Math.min(a.to, b.to) - Math.max(a.from, b.from) > 0.2 * Math.min(length(a), length(b));

const isBeside = (one: Piece, other: Piece) => share(one.across, other.across) && !meet(one.along, other.along);

export const holdsSentences = ({ paragraph }: Piece) => ['running', 'item'].includes(paragraph.block.kind);

function extents({ x, y, width, height }: Rect, isUpright: boolean) {
  const [level, upright] = [
    { from: x, to: x + width },
    { from: y, to: y + height },
  ];
  return isUpright ? { along: upright, across: level } : { along: level, across: upright };
}

export const piecesOf = (paragraphs: readonly Paragraph[], isUpright: boolean): readonly Piece[] =>
  withLinesOfCells(paragraphs.flatMap((paragraph) => linesOf(paragraph, isUpright)));

function join(piece: Piece, { end, along, across }: Pick<Piece, 'end' | 'along' | 'across'>) {
  piece.end = end;
  piece.along = united(piece.along, along);
  piece.across = united(piece.across, across);
}

function linesOf(paragraph: Paragraph, isUpright: boolean): Piece[] {
  const { lines, block } = paragraph;
  const pieces: Piece[] = [];
  let goesOn = false;
  for (const [index, line] of lines.entries()) {
    const own = extents(line.rect, isUpright);
    const last = pieces.at(-1);
    if (last && goesOn) {
      join(last, { end: line.end, ...own });
    } else {
      pieces.push({ paragraph, start: line.start, end: line.end, ...own });
    }
    goesOn = block.cell != null || block.flowsOn[index] === true;
  }
  return pieces;
}

export const pieceAt = (pieces: readonly Piece[], letter: number) =>
  pieces.find(({ end }) => letter < end) ?? pieces.at(-1);

/**
 * Lines of a cell that have nothing beside them go with the one that has: amounts may stand beside the
 * first, or the middle one.
 */
function withLinesOfCells(pieces: readonly Piece[]): Piece[] {
  const joined: Piece[] = [];
  let isOpen = false; // nothing was beside it so far
  for (const piece of pieces) {
    const last = joined.at(-1);
    const isAlone = !pieces.some((other) => isBeside(piece, other));
    if (last?.paragraph === piece.paragraph && !holdsSentences(piece) && (isAlone || isOpen)) {
      join(last, piece);
    } else {
      joined.push({ ...piece });
      isOpen = true;
    }
    isOpen &&= isAlone;
  }
  return joined;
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

const spanBetween = (one: Span, other: Span): Span => {
  const length = ([from, to]: Span) => to - from;
  if (spansMeet(one, other)) return length(one) < length(other) ? one : other;
  return [Math.min(one[0], other[0]), Math.max(one[1], other[1])];
};

/** From one cell of a table to another: along a row, down a column, or all between them. */
function cellsBetween(one: Piece, other: Piece, all: readonly Piece[]): Piece[] | undefined {
  const cellOf = ({ paragraph: { block } }: Piece) => (block.kind === 'cell' ? block.inTable : null);
  const [from, to] = [cellOf(one), cellOf(other)];
  if (!from || !to) return undefined;
  const rows = spanBetween(from.rows, to.rows);
  const columns = spanBetween(from.columns, to.columns);
  const found = all.flatMap((piece) => {
    const cell = cellOf(piece);
    const isBetween = cell && spansMeet(cell.rows, rows) && spansMeet(cell.columns, columns);
    return isBetween ? [{ piece, row: Math.max(cell.rows[0], rows[0]), column: cell.columns[0] }] : [];
  });
  return found.sort((a, b) => a.row - b.row || a.column - b.column).map(({ piece }) => piece);
}

/**
 * Who points from one piece of a page to another means what stands between them in a row, or in their
 * column. None where all that lies between them is one text, to be read from the first to the last.
 */
export function piecesBetween(one: Piece, other: Piece, all: readonly Piece[]): Piece[] | undefined {
  if (one === other) return undefined;
  const cells = cellsBetween(one, other, all);
  if (cells) return cells;
  const isText = holdsSentences(one) || holdsSentences(other);
  if (share(one.across, other.across)) return isText ? undefined : rowBetween(one, other, all);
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

function rowBetween(one: Piece, other: Piece, all: readonly Piece[]) {
  const between = united(one.along, other.along);
  const common = length(one.across) <= length(other.across) + 1e-6 ? one.across : other.across;
  const row = all.filter(({ along, across }) => meet(along, between) && share(across, common));
  const way = row.some(({ paragraph }) => paragraph.block.direction === 'rtl') ? -1 : 1;
  return row.sort((a, b) =>
    meet(a.along, b.along) ? a.across.from - b.across.from : way * (a.along.from - b.along.from),
  );
}
