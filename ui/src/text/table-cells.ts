import type { Span, TableCell } from '../bridge/text';
import { around } from '../viewer/places';
import type { Paragraph } from './page-text';

const meet = (one: Span, other: Span) => one[0] <= other[1] && other[0] <= one[1];

/** From where to where its lines reach, and the whole paragraph: however the text is turned. */
function spansOf({ block: { bbox }, lines }: Pick<Paragraph, 'block' | 'lines'>, whole = bbox) {
  const along: Span = [whole.x, whole.x + whole.width];
  const down: Span = [whole.y, whole.y + whole.height];
  return lines[0]?.isUpright ? { along: down, down: along } : { along, down };
}

/**
 * The texts from one down to another that stands straight below it, without what stands beside them: the
 * half of a form, a column of a letterhead. None when there is nothing beside them, or when one of the two
 * reaches over that, as a title does.
 */
export function columnBetween(one: Paragraph, other: Paragraph, all: readonly Paragraph[]) {
  const areBelow = (a: Paragraph, b: Paragraph) => meet(spansOf(a).along, spansOf(b).along);
  const areLevel = (a: Paragraph, b: Paragraph) => meet(spansOf(a).down, spansOf(b).down);
  const reachesOver = (a: Paragraph, b: Paragraph) =>
    all.some((beside) => beside !== b && areLevel(beside, b) && !areBelow(beside, b) && areBelow(beside, a));
  if (one === other || !areBelow(one, other) || areLevel(one, other)) return undefined;
  if (reachesOver(one, other) || reachesOver(other, one)) return undefined;
  const column = spansOf(one, around([one.block.bbox, other.block.bbox]));
  const texts = all.filter(
    (text) => meet(spansOf(text).along, column.along) && meet(spansOf(text).down, column.down),
  );
  const isAll = all.indexOf(texts.at(-1)!) - all.indexOf(texts[0]!) < texts.length;
  return isAll ? undefined : texts;
}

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
 * order. Where the two have neither in common it is the part of the table that they are the corners of.
 */
export function cellsBetween(one: Paragraph, other: Paragraph, all: readonly Paragraph[]) {
  const [from, to] = [cellOf(one, all), cellOf(other, all)];
  if (!from || !to || from === to) return undefined;
  const isRow = meet(from.rows, to.rows);
  const isColumn = !isRow && meet(from.columns, to.columns);
  const both = (a: Span, b: Span): Span => [Math.max(a[0], b[0]), Math.min(a[1], b[1])];
  const around = (a: Span, b: Span): Span => [Math.min(a[0], b[0]), Math.max(a[1], b[1])];
  const rows = (isRow ? both : around)(from.rows, to.rows);
  const columns = (isColumn ? both : around)(from.columns, to.columns);
  const order = (a: TableCell, b: TableCell) =>
    (isRow ? 0 : a.rows[0] - b.rows[0]) || a.columns[0] - b.columns[0];
  return all
    .filter(({ block: { inTable } }) => inTable && meet(inTable.rows, rows) && meet(inTable.columns, columns))
    .sort((a, b) => order(a.block.inTable!, b.block.inTable!));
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
