import type { Span, TableCell } from '../bridge/text';
import type { Paragraph } from './paragraph';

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

/** In which table of the page, and in which column of that. */
interface Place {
  table: number;
  column: number;
  /** Of the table. */
  columns: number;
}
export type Places = ReadonlyMap<Paragraph, Place>;

/** What follows each other side by side as the page is read, from the first column on. */
function rowsOf(all: readonly Paragraph[]) {
  const rows: Paragraph[][] = [];
  let before: Paragraph | undefined;
  for (const paragraph of all) {
    const isInRow = paragraph.block.inTable !== null && isInOneLine(paragraph, all);
    if (isInRow && before && (areInOneCell(before, paragraph) || isNextInRow(before, paragraph))) {
      rows.at(-1)!.push(paragraph);
    } else if (isInRow) {
      rows.push([paragraph]);
    }
    before = isInRow ? paragraph : undefined;
  }
  return rows.filter((row) => row.length > 1 || hasCells(row));
}

const hasCells = (row: readonly Paragraph[]) => row.some(({ block }) => block.kind === 'cell');
const columnsIn = (row: readonly Paragraph[]) => row.map(({ block }) => block.inTable!.columns);

/** The white between two rows, in lines of text. */
function whiteBetween(above: readonly Paragraph[] | undefined, row: readonly Paragraph[] | undefined) {
  if (!above || !row) return Infinity;
  const [one, next] = [above, row].map((texts) => texts.flatMap(({ lines }) => lines.map(({ rect }) => rect)));
  const bottom = Math.max(...one!.map(({ y, height }) => y + height));
  const white = Math.min(...next!.map(({ y }) => y)) - bottom;
  return white / Math.max(...next!.map(({ height }) => height));
}

/**
 * Another table begins beside the last one, or behind a blank line: with words that name its columns, or with
 * a text where nothing stood above. The first column may have no name.
 */
function beginsTable(index: number, rows: readonly Paragraph[][], table: readonly Paragraph[][]) {
  const [row, above] = [rows[index]!, table.at(-1)];
  if (!above) return true;
  const [own, all] = [columnsIn(row), table.flatMap(columnsIn)];
  const isBelow = row[0]!.block.inTable!.rows[0] >= above[0]!.block.inTable!.rows[0];
  if (!isBelow || own[0]![0] > Math.max(...all.map(([, last]) => last))) return true;
  if (above.at(-1)!.end < row[0]!.start && !table.some(hasCells)) return true;
  const around = Math.min(whiteBetween(table.at(-2), above), whiteBetween(row, rows[index + 1]));
  if (whiteBetween(above, row) < around + 0.5) return false;
  const begin = table.length === 1 && above.length > 1 ? all[0]![0] : 0;
  const isNew = (columns: Span) => columns[0] >= begin && !all.some((other) => spansMeet(other, columns));
  return !hasCells(row) || own.some(isNew);
}

/** As few columns as possible, one of which each text stands in. */
function columnsOf(texts: readonly Span[]) {
  const columns: number[] = [];
  for (const [first, last] of [...texts].sort((a, b) => a[1] - b[1])) {
    if (!columns.some((column) => column >= first)) columns.push(last);
  }
  return columns;
}

export function placesOf(all: readonly Paragraph[]): Places {
  const rows = rowsOf(all);
  const tables: Paragraph[][][] = [];
  for (const [index, row] of rows.entries()) {
    if (beginsTable(index, rows, tables.at(-1) ?? [])) tables.push([]);
    // Two words side by side above it may be anything.
    if (tables.at(-1)!.length > 0 || hasCells(row) || row.length > 2) tables.at(-1)!.push(row);
  }
  return new Map(
    tables.flatMap((own, table) => {
      const columns = columnsOf(own.flatMap(columnsIn));
      return own.flat().map((paragraph) => {
        const begin = paragraph.block.inTable!.columns[0];
        const column = columns.findIndex((last) => last >= begin);
        return [paragraph, { table, column, columns: columns.length }] as const;
      });
    }),
  );
}

/** How many columns it is from one cell of a row to the next that has a text; 0 within a cell. */
export function stepsBetween(one: Paragraph, next: Paragraph, places: Places) {
  if (areInOneCell(one, next)) return 0;
  const [from, to] = [places.get(one), places.get(next)];
  return from && to && from.table === to.table ? Math.max(to.column - from.column, 1) : 1;
}

/** Dates or names stand in front of what is told of them, which may be several paragraphs. */
export function isBesideLabel(paragraph: Paragraph, places: Places) {
  const place = places.get(paragraph);
  return place?.columns === 2 && place.column === 1;
}

/** For each of these paragraphs, how many columns of its table stand empty before it if it begins a row. */
export function columnsBefore(paragraphs: readonly Paragraph[], places: Places): number[] {
  const first = new Map<number, number>(); // column of each table that is among them
  const own = paragraphs.map((paragraph) => places.get(paragraph) ?? { table: -1, column: 0 });
  // Down a column, some cells may reach over those beside it.
  const reachesOver = (one: Paragraph) => {
    const columns = one.block.inTable?.columns ?? [0, 0];
    return columns[0] < columns[1] && !paragraphs.some((other) => areBeside(one, other));
  };
  const doAll = paragraphs.every(reachesOver);
  for (const [index, { table, column }] of own.entries()) {
    if (doAll || !reachesOver(paragraphs[index]!)) first.set(table, Math.min(column, first.get(table) ?? Infinity));
  }
  return own.map(({ table, column }) => Math.max(column - (first.get(table) ?? column), 0));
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
    .filter(({ block: { inTable } }) => inTable && distance(inTable) > 0 && spansMeet(inTable.columns, cell.columns))
    .sort((a, b) => distance(a.block.inTable!) - distance(b.block.inTable!))[0];
}

const isTold = ({ block }: Paragraph) => block.kind === 'running' || block.kind === 'item';

/** Texts in two languages go on beside each other: the next ones stand right below, or below their headings. */
function isTranslated(paragraph: Paragraph, all: readonly Paragraph[]) {
  const { inTable: own } = paragraph.block;
  if (!own || !isTold(paragraph)) return false;
  const near: Span = [own.rows[0] - 2, own.rows[1] + 2];
  const isNext = ({ rows, columns }: TableCell) =>
    spansMeet(rows, near) && !spansMeet(rows, own.rows) && spansMeet(columns, own.columns);
  const told = all.filter(isTold);
  return (
    told.some((other) => areBeside(other, paragraph)) &&
    told.some(({ block: { inTable } }) => inTable && isNext(inTable))
  );
}

export const isInOneLine = (paragraph: Paragraph, all: readonly Paragraph[]) =>
  paragraph.lines.length === 1 || isOfTable(paragraph, all);

/**
 * Whether its lines are copied as one, in that of its row. Addresses side by side keep their lines, and so do
 * columns of sentences: the rows of a table have short texts as well.
 */
export function isOfTable(paragraph: Paragraph, all: readonly Paragraph[]) {
  const { kind, flowsOn } = paragraph.block;
  if (!['cell', 'running', 'item'].includes(kind)) return false;
  const isOneText = kind === 'cell' && flowsOn.slice(0, -1).every(Boolean);
  const isInRow = all.some((other) => other.lines.length === 1 && areBeside(other, paragraph));
  return isOneText || isInRow || isTranslated(paragraph, all);
}
