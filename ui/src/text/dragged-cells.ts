import type { Rect } from '../bridge/boxes';
import type { Span, TableCell } from '../bridge/text';
import type { Paragraph } from './paragraph';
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

/** Who begins at a wide heading means all below it, up to the column of the other cell. */
const spanBetween = (first: Span, last: Span): Span => [
  spansMeet(first, last) ? first[0] : Math.min(first[0], last[0]),
  Math.max(first[0], last[0]),
];

const cellOf = ({ paragraph: { block } }: Piece) => (block.kind === 'cell' ? block.inTable : null);

/** From one cell of a table to another: along a row, down a column, or all between them. */
function cellsBetween(one: Piece, other: Piece, all: readonly Piece[]): Piece[] | undefined {
  const [from, to] = [cellOf(one), cellOf(other)];
  if (!from || !to || !haveCommonRow(from, to, all)) return undefined;
  const [upper, lower] = from.rows[0] <= to.rows[0] ? [from, to] : [to, from];
  const [left, right] = from.columns[0] <= to.columns[0] ? [from, to] : [to, from];
  const rows = spanBetween(left.rows, right.rows);
  const columns = spanBetween(upper.columns, lower.columns);
  const found = all.flatMap((piece) => {
    const cell = piece.paragraph.block.inTable; // also of a sentence behind its number
    const isBetween = cell && spansMeet(cell.rows, rows) && spansMeet(cell.columns, columns);
    return isBetween ? [{ piece, row: Math.max(cell.rows[0], rows[0]), column: cell.columns[0] }] : [];
  });
  return found.sort((a, b) => a.row - b.row || a.column - b.column).map(({ piece }) => piece);
}

/** Whether some row has both columns: those of two tables have none. */
function haveCommonRow({ columns: one }: TableCell, { columns: other }: TableCell, all: readonly Piece[]) {
  const inColumn = (columns: Span) =>
    all.flatMap((piece) => {
      const cell = cellOf(piece);
      return cell && spansMeet(cell.columns, columns) ? [cell.rows] : [];
    });
  const rows = inColumn(other);
  return inColumn(one).some((row) => rows.some((next) => spansMeet(row, next)));
}

/** Stands beside the text or at the edges of the page, and says nothing that the text goes on with. */
const isAside = ({ paragraph: { block } }: Piece) => ['note', 'mark', 'header', 'footer'].includes(block.kind);

/**
 * Who points from one piece of a page to another means what stands between them in a row, in their
 * column, or else in the text. None where that is all that is read between them.
 */
export function piecesBetween(one: Piece, other: Piece, all: readonly Piece[]): Piece[] | undefined {
  if (one.paragraph === other.paragraph) return undefined;
  const cells = cellsBetween(one, other, all);
  if (cells) return cells;
  const isText = holdsSentences(one) || holdsSentences(other);
  if (!isText && share(one.across, other.across)) return rowBetween(one, other, all);
  const [first, last] = [all.indexOf(one), all.indexOf(other)].sort((a, b) => a - b) as [number, number];
  const read = all.slice(first, last + 1);
  const column = columnBetween(one, other, read, all);
  const isAlongside = isAside(one) || isAside(other);
  const meant = read.filter(
    (piece) => (isAlongside || !isAside(piece)) && (!column || meet(piece.along, column)),
  );
  return meant.length < read.length ? meant : undefined;
}

/**
 * The column that both stand in, as wide as the widest text between them. None where neither has anything
 * beside it, nor through a table that only one of them belongs to, or none.
 */
function columnBetween(one: Piece, other: Piece, read: readonly Piece[], all: readonly Piece[]) {
  const ends = [one, other];
  const isBesideText = all.some((piece) => ends.some((end) => isBeside(piece, end)));
  if (!isBesideText || !meet(one.along, other.along)) return undefined;
  const standIn = (columns: Span) =>
    ends.every(({ paragraph: { block } }) => block.inTable && spansMeet(block.inTable.columns, columns));
  let column = united(one.along, other.along);
  for (const piece of read) {
    if (!meet(piece.along, column)) continue;
    const cell = cellOf(piece);
    if (cell && !standIn(cell.columns)) return undefined;
    column = united(column, piece.along);
  }
  return column;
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
