import type { Span, TableCell } from '../bridge/text';
import type { Paragraph } from './page-text';

const meet = (one: Span, other: Span) => one[0] <= other[1] && other[0] <= one[1];

/** Whether they stand in one row. */
export function areBeside(one: Paragraph, other: Paragraph) {
  const [a, b] = [one.block.inTable, other.block.inTable];
  return a !== null && b !== null && a !== b && meet(a.rows, b.rows);
}

/** How many columns it is from one cell of a row to the next that has a text. */
export function stepsBetween({ block: one }: Paragraph, { block: next }: Paragraph) {
  const areCells = one.kind === 'cell' && next.kind === 'cell';
  return areCells ? Math.max(next.inTable!.columns[0] - one.inTable!.columns[1], 1) : 1;
}

/** None for what has nothing beside it: a title stands above a table and is no cell. */
const cellOf = (paragraph: Paragraph, all: readonly Paragraph[]) =>
  all.some((other) => areBeside(paragraph, other)) ? paragraph.block.inTable : null;

/**
 * Who points from one cell of a table to another means its row, or its column: these cells, in reading
 * order. None when the two have neither in common.
 */
export function cellsBetween(one: Paragraph, other: Paragraph, all: readonly Paragraph[]) {
  const [from, to] = [cellOf(one, all), cellOf(other, all)];
  if (!from || !to || from === to) return undefined;
  const isRow = meet(from.rows, to.rows);
  const [along, across] = isRow ? (['columns', 'rows'] as const) : (['rows', 'columns'] as const);
  const common: Span = [
    Math.max(from[across][0], to[across][0]),
    Math.min(from[across][1], to[across][1]),
  ];
  if (common[0] > common[1]) return undefined;
  const between: Span = [
    Math.min(from[along][0], to[along][0]),
    Math.max(from[along][1], to[along][1]),
  ];
  return all
    .filter(({ block: { inTable } }) => inTable && meet(inTable[across], common) && meet(inTable[along], between))
    .sort((a, b) => a.block.inTable![along][0] - b.block.inTable![along][0]);
}

/** The next one down its column, or up. */
export function nextCell(paragraph: Paragraph, step: 1 | -1, all: readonly Paragraph[]) {
  const cell = cellOf(paragraph, all);
  if (!cell) return undefined;
  const distance = ({ rows }: TableCell) => (step > 0 ? rows[0] - cell.rows[1] : cell.rows[0] - rows[1]);
  return all
    .filter(({ block: { inTable } }) => inTable && distance(inTable) > 0 && meet(inTable.columns, cell.columns))
    .sort((a, b) => distance(a.block.inTable!) - distance(b.block.inTable!))[0];
}
