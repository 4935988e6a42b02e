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

/** The next one down its column, or up. */
export function nextCell(paragraph: Paragraph, step: 1 | -1, all: readonly Paragraph[]) {
  const cell = cellOf(paragraph, all);
  if (!cell) return undefined;
  const distance = ({ rows }: TableCell) => (step > 0 ? rows[0] - cell.rows[1] : cell.rows[0] - rows[1]);
  return all
    .filter(({ block: { inTable } }) => inTable && distance(inTable) > 0 && meet(inTable.columns, cell.columns))
    .sort((a, b) => distance(a.block.inTable!) - distance(b.block.inTable!))[0];
}
