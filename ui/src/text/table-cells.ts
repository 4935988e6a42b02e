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

/** Where a cell begins: in which table of the page, and in which column of that. */
interface Begin {
  table: number;
  column: number;
}
export type Begins = ReadonlyMap<Paragraph, Begin>;

/**
 * Words above the first cells of a table: one in each column, unless the first has none. Two beside each
 * other may be anything.
 */
function headsOf(all: readonly Paragraph[]) {
  const fewest = 3;
  const rows = new Map<number, { words: Paragraph[]; cells: number }>();
  const rowAt = (row: number) => rows.get(row) ?? rows.set(row, { words: [], cells: 0 }).get(row)!;
  for (const paragraph of all) {
    const { kind, inTable } = paragraph.block;
    if (inTable && kind === 'cell') rowAt(inTable.rows[0]).cells++;
    if (inTable && kind === 'label') rowAt(inTable.rows[1]).words.push(paragraph);
  }
  const heads = new Set<Paragraph>();
  for (const [row, { words, cells }] of [...rows].sort(([a], [b]) => b - a)) {
    const below = rows.get(row + 1);
    const least = below?.words.some((word) => heads.has(word)) ? below.words.length : (below?.cells ?? 0) - 1;
    if (cells === 0 && least > 0 && words.length >= Math.max(least, fewest)) words.forEach((word) => heads.add(word));
  }
  return heads;
}

/**
 * Columns that no cell of a table begins in do not count: they are of what stands above or below it. Those
 * that a wide cell reaches over do: what stands below each other stays so in a spreadsheet.
 */
export function beginsOf(all: readonly Paragraph[]): Begins {
  const heads = headsOf(all);
  const cells = all
    .filter((paragraph) => paragraph.block.inTable && (paragraph.block.kind === 'cell' || heads.has(paragraph)))
    .map((paragraph) => ({ paragraph, isHead: heads.has(paragraph), ...paragraph.block.inTable! }))
    .sort((a, b) => a.rows[0] - b.rows[0] || a.columns[0] - b.columns[0]);
  const tables: (typeof cells)[] = [];
  let [lastRow, lastColumn] = [-1, -1]; // of the table so far
  for (const cell of cells) {
    const isFirst = cell.isHead && !tables.at(-1)?.at(-1)?.isHead;
    // The columns of another table come after those of this one.
    if (cell.rows[0] > lastRow && (isFirst || cell.columns[0] > lastColumn)) {
      tables.push([]);
      lastColumn = -1;
    }
    tables.at(-1)!.push(cell);
    lastRow = Math.max(lastRow, cell.rows[1]);
    lastColumn = Math.max(lastColumn, cell.columns[1]);
  }
  return new Map(
    tables.flatMap((own, table) => {
      const columns = [...new Set(own.map((cell) => cell.columns[0]))].sort((a, b) => a - b);
      return own.map((cell) => [cell.paragraph, { table, column: columns.indexOf(cell.columns[0]) }] as const);
    }),
  );
}

/** How many columns it is from one cell of a row to the next that has a text; 0 within a cell. */
export function stepsBetween(one: Paragraph, next: Paragraph, begins: Begins) {
  if (areInOneCell(one, next)) return 0;
  const [from, to] = [begins.get(one), begins.get(next)];
  return from && to ? Math.max(to.column - from.column, 1) : 1;
}

/** Parted where something else follows than the next cell of the same table. */
function tablesIn(paragraphs: readonly Paragraph[], begins: Begins) {
  const tables: Paragraph[][] = [];
  let last: { table: number; rows: Span } | undefined;
  let lastColumn = -1; // of the table so far
  for (const paragraph of paragraphs) {
    const begin = begins.get(paragraph);
    const own = begin && { table: begin.table, ...paragraph.block.inTable! };
    const isRead = own && last && own.table === last.table && own.rows[0] >= last.rows[0];
    const isBeside = isRead && own.rows[0] > last!.rows[1] && own.columns[0] > lastColumn;
    if (!isRead || isBeside) {
      tables.push([]);
      lastColumn = -1;
    }
    tables.at(-1)!.push(paragraph);
    last = own;
    lastColumn = Math.max(lastColumn, own?.columns[1] ?? -1);
  }
  return tables;
}

/** For each of these paragraphs, how many columns of its table stand empty before it if it begins a row. */
export const columnsBefore = (paragraphs: readonly Paragraph[], begins: Begins): number[] =>
  tablesIn(paragraphs, begins).flatMap((table) => {
    const hasRows = table.some((cell, index) => index > 0 && areBeside(table[index - 1]!, cell));
    const columns = table.map((cell) => (hasRows ? (begins.get(cell)?.column ?? 0) : 0));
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
