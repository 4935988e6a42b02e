import type { Span, TableCell } from '../bridge/text';
import type { Paragraph } from './page-text';

export const spansMeet = (one: Span, other: Span) => one[0] <= other[1] && other[0] <= one[1];

/** Whether they stand in one row, in different cells. */
export function areBeside({ block: one }: Paragraph, { block: other }: Paragraph) {
  const [a, b] = [one.inTable, other.inTable];
  return a !== null && b !== null && spansMeet(a.rows, b.rows) && !spansMeet(a.columns, b.columns);
}

/** Behind a cell that reaches over several rows, the next of them may begin. */
export const isNextInRow = (one: Paragraph, next: Paragraph) =>
  areBeside(one, next) && next.block.inTable!.columns[0] > one.block.inTable!.columns[0];

/** A cell may hold several texts. */
export function areInOneCell({ block: one }: Paragraph, { block: other }: Paragraph) {
  const [a, b] = [one, other].map(({ kind, inTable }) => (kind === 'cell' ? inTable : null));
  return Boolean(a && b && spansMeet(a.rows, b.rows) && spansMeet(a.columns, b.columns));
}

/**
 * How many columns it is from one cell of a row to the next that has a text; 0 within a cell. Those that
 * a wide cell reaches over count as well: what stands below each other stays so in a spreadsheet.
 */
export function stepsBetween(one: Paragraph, next: Paragraph) {
  if (areInOneCell(one, next)) return 0;
  const areCells = one.block.kind === 'cell' && next.block.kind === 'cell';
  return areCells ? Math.max(next.block.inTable!.columns[0] - one.block.inTable!.columns[0], 1) : 1;
}

/** Parted where something else follows than the next cell of the same table. */
function tablesIn(paragraphs: readonly Paragraph[]) {
  const tables: Paragraph[][] = [];
  let row: Span | undefined;
  let lastColumn = -1; // of the table so far
  for (const paragraph of paragraphs) {
    const cell = paragraph.block.kind === 'cell' ? paragraph.block.inTable : null;
    const isRead = row !== undefined && cell !== null && cell.rows[0] >= row[0];
    // The columns of another table come after those of this one.
    const isOther = isRead && cell.rows[0] > row![1] && cell.columns[0] > lastColumn;
    if (!isRead || isOther) {
      tables.push([]);
      lastColumn = -1;
    }
    tables.at(-1)!.push(paragraph);
    row = cell?.rows;
    lastColumn = Math.max(lastColumn, cell?.columns[1] ?? -1);
  }
  return tables;
}

/** For each of these paragraphs, how many columns of its table stand empty before it if it begins a row. */
export const columnsBefore = (paragraphs: readonly Paragraph[]): number[] =>
  tablesIn(paragraphs).flatMap((table) => {
    const hasRows = table.some((cell, index) => index > 0 && areBeside(table[index - 1]!, cell));
    const columns = table.map(({ block }) => (hasRows ? block.inTable!.columns[0] : 0));
    return columns.map((column) => column - Math.min(...columns));
  });

/** None for what has nothing beside it: a title stands above a table and is no cell. */
const cellOf = (paragraph: Paragraph, all: readonly Paragraph[]) =>
  all.some((other) => areBeside(paragraph, other)) ? paragraph.block.inTable : null;

/** The next one down its column, or up. */
export function nextCell(paragraph: Paragraph, step: 1 | -1, all: readonly Paragraph[]) {
  const cell = cellOf(paragraph, all);
  if (!cell) return undefined;
  const distance = ({ rows }: TableCell) => (step > 0 ? rows[0] - cell.rows[1] : cell.rows[0] - rows[1]);
  return all
    .filter(({ block: { inTable } }) => inTable && distance(inTable) > 0 && spansMeet(inTable.columns, cell.columns))
    .sort((a, b) => distance(a.block.inTable!) - distance(b.block.inTable!))[0];
}

/**
 * Whether it is copied in the line of its row. Addresses side by side keep their lines, and so do columns of
 * sentences: the rows of a table have short texts as well.
 */
export function isOfTable(paragraph: Paragraph, all: readonly Paragraph[]) {
  const { kind, flowsOn } = paragraph.block;
  if (!['cell', 'running', 'item'].includes(kind)) return false;
  const isOneText = kind === 'cell' && flowsOn.slice(0, -1).every(Boolean);
  return isOneText || all.some((other) => other.lines.length === 1 && areBeside(other, paragraph));
}
