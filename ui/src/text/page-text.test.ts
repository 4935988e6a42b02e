import { describe, expect, it } from 'vitest';
import type { Rect } from '../bridge/boxes';
import type { Span, TextBlock } from '../bridge/text';
import { copiedText } from './copied-text';
import { PageText } from './page-text';

const letter = 0.01;
const height = 0.02;

interface Line {
  text: string;
  x: number;
  y: number;
  /** The way of the text; the next line stands at its right hand. */
  way?: 'right' | 'left' | 'down';
  /** The next word had no room in it. */
  flowsOn?: boolean;
}

function boxesOf({ text, x, y, way = 'right' }: Line): Rect[] {
  return [...text].map((_, index) => {
    const along = index * letter;
    if (way === 'down') return { x, y: y + along, width: height, height: letter };
    return { x: way === 'left' ? x - along - letter : x + along, y, width: letter, height };
  });
}

/** A paragraph of these lines, with line feeds in front as the commands join them. */
function block(id: number, ...lines: Line[]): TextBlock {
  const boxes = lines.flatMap(boxesOf);
  const x = Math.min(...boxes.map((box) => box.x));
  const y = Math.min(...boxes.map((box) => box.y));
  const runs = lines.map((line, index) => ({
    text: (index > 0 ? '\n' : '') + line.text,
    charBoxes: boxesOf(line),
  }));
  return {
    id,
    runs,
    bbox: {
      x,
      y,
      width: Math.max(...boxes.map((box) => box.x + box.width)) - x,
      height: Math.max(...boxes.map((box) => box.y + box.height)) - y,
    },
    direction: lines[0]!.way === 'left' ? 'rtl' : 'ltr',
    kind: 'label',
    editable: true,
    flowsOn: lines.map(({ flowsOn = false }) => flowsOn),
    inTable: null,
    beforeCharacter: 0,
  } as unknown as TextBlock;
}

/** One of a table, in these rows and columns. */
function cell(rows: number | Span, columns: number | Span, ...lines: Line[]): TextBlock {
  const span = (place: number | Span): Span => (typeof place === 'number' ? [place, place] : place);
  const number = 1000 + 100 * span(rows)[0] + span(columns)[0];
  return { ...block(number, ...lines), kind: 'cell', inTable: { rows: span(rows), columns: span(columns) } };
}

const pageOf = (...blocks: TextBlock[]) => new PageText(blocks, 0.7);

describe('the text of a page', () => {
  const columns = pageOf(
    block(1, { text: 'left one', x: 0.1, y: 0.1 }, { text: 'left', x: 0.1, y: 0.13 }),
    block(2, { text: 'right one', x: 0.6, y: 0.1 }, { text: 'right two', x: 0.6, y: 0.13 }),
  );

  it('marks nothing where a blank takes no room', () => {
    const words = block(1, { text: 'one two', x: 0.1, y: 0.1 });
    Object.assign(words.runs[0]!.charBoxes[3]!, { width: 0 });
    const page = pageOf(words);
    expect(page.rects({ start: 3, end: 4 })).toEqual([]);
    expect(page.rects({ start: 0, end: 4 })).toHaveLength(1);
  });

  it.each([
    ['on a letter', 0.141, 0.11, 'left'],
    ['on the other half of it', 0.149, 0.11, 'left '],
    ['beside a short line, in its column', 0.3, 0.14, 'left one\nleft'],
    ['in the other column', 0.6, 0.135, 'left one\nleftright one\n'],
    ['far beside a line', 0.99, 0.11, 'left one\nleftright one'],
    ['far below', 0.9, 0.9, 'left one\nleftright one\nright two'],
  ])('finds the place %s', (_where, x, y, before) => {
    expect(columns.slice({ start: 0, end: columns.nearest(x, y).place })).toBe(before);
  });

  it('copies what is seen of a text', () => {
    const text = block(1, { text: 'Material', x: 0.1, y: 0.1 });
    const [run] = text.runs;
    run!.charBoxes.fill({ x: 0.14, y: 0.11, width: 0, height: 0 }, 4);
    expect(copiedText(pageOf(text), { start: 0, end: Infinity })).toBe('Mate');
  });

  it.each([
    ['a tick in the first box', 8, ['✔'], 'A car: ☐ ✔ yes ☐ no\nSince:'],
    ['a tick in the second', 14, ['✔'], 'A car: ☐ yes ☐ ✔ no\nSince:'],
    ['what stands behind the words', 17, ['two'], 'A car: ☐ yes ☐ no two\nSince:'],
    ['several lines', 17, ['two', 'or three'], 'A car: ☐ yes ☐ no\ntwo\nor three\nSince:'],
  ])('copies an answer where it stands among the words of its line: %s', (_what, beforeCharacter, lines, copied) => {
    const question = block(
      1,
      { text: 'A car: ☐ yes ☐ no', x: 0.07, y: 0.1 },
      { text: 'Since:', x: 0.07, y: 0.13 },
    );
    const answer = block(2, ...lines.map((text, index) => ({ text, x: 0.3, y: 0.1 + 0.03 * index })));
    const page = pageOf({ ...answer, editable: false, beforeCharacter }, question);
    expect(copiedText(page, { start: 0, end: Infinity })).toBe(copied);
    const label = { start: page.paragraphs[1]!.start, end: page.paragraphs[1]!.start + 5 };
    expect(copiedText(page, label)).toBe('A car');
  });

  it.each([
    ['before “yes”', [0.08, 0.1, 0.3], '✔ yes\nno'],
    ['behind “yes”', [0.15, 0.1, 0.3], 'yes ✔\nno'],
    ['before “no”', [0.28, 0.1, 0.3], 'yes\n✔ no'],
  ] as const)('copies a tick %s with that word', (_where, [tick, yes, no], copied) => {
    const sign = { ...block(2, { text: '✔', x: tick, y: 0.1 }), editable: false };
    const [first, second] = [block(1, { text: 'yes', x: yes, y: 0.1 }), block(3, { text: 'no', x: no, y: 0.1 })];
    const page = tick < yes ? pageOf(sign, first, second) : pageOf(first, sign, second);
    expect(copiedText(page, { start: 0, end: Infinity })).toBe(copied);
  });

  it('gives the blank in a drawn cell to its text', () => {
    const short = { ...block(1, { text: 'dry', x: 0.1, y: 0.1 }), cell: { x: 0.1, y: 0.09, width: 0.5, height: 0.06 } };
    const page = pageOf(short, block(2, { text: 'a longer text in the row below', x: 0.3, y: 0.16 }));
    expect(page.nearest(0.5, 0.14).place).toBe(3);
  });

  it('follows text that runs to the left, and downwards', () => {
    const hebrew = pageOf(block(1, { text: 'שלום', x: 0.5, y: 0.1, way: 'left' }));
    expect(hebrew.nearest(0.6, 0.1).place).toBe(0);
    expect(hebrew.nearest(0.481, 0.1).place).toBe(2);
    const turned = pageOf(
      block(1, { text: 'down', x: 0.5, y: 0.1, way: 'down' }, { text: 'next', x: 0.47, y: 0.1, way: 'down' }),
    );
    expect(turned.nearest(0.51, 0.121).place).toBe(2);
    expect(turned.rects({ start: 2, end: 7 })).toMatchObject([
      { x: 0.5, y: expect.closeTo(0.12), height: expect.closeTo(2 * letter) },
      { x: 0.47, y: expect.closeTo(0.1), height: expect.closeTo(2 * letter) },
    ]);
  });

  it.each([
    ['just above the letters', 0.12, 0.085, true],
    ['at the left of the line', 0.08, 0.11, true],
    ['between the columns', 0.4, 0.11, false],
    ['well below the text', 0.12, 0.18, false],
  ])('tells whether a drag is meant for text: %s', (_where, x, y, isNear) => {
    expect(columns.isNear(x, y)).toBe(isNear);
  });

  it('knows words and the places where people stop', () => {
    const text = pageOf(block(1, { text: "𝒳 don't stop", x: 0.1, y: 0.1 }));
    expect(text.slice(text.wordAt(4))).toBe("don't");
    expect(text.slice(text.wordAt(0))).toBe('𝒳');
    expect(text.slice(text.inWholeWords({ start: 4, end: 9 }))).toBe("don't stop");
    expect(text.inWholeWords({ start: 2, end: 7 })).toEqual({ start: 2, end: 7 });
    expect(text.next(0, 'word', 1)).toBe(1);
    expect(text.next(1, 'word', 1)).toBe(7);
    expect(text.next(8, 'word', -1)).toBe(2);
    expect(text.next(12, 'letter', 1)).toBeUndefined();
  });

  it.each<[what: string, copied: string, ...blocks: TextBlock[]]>([
    [
      'joins broken lines and words',
      'a long line that goes on with popular words',
      block(
        1,
        { text: 'a long line that goes', x: 0.1, y: 0.1, flowsOn: true },
        { text: 'on with popu-', x: 0.1, y: 0.13 },
        { text: 'lar words', x: 0.1, y: 0.16 },
      ),
    ],
    [
      'takes out hyphens that were only for the end of a line',
      'on the meadow behind the house',
      block(
        1,
        { text: 'on the mea\u2010', x: 0.1, y: 0.1 },
        { text: 'dow behind the ho\u00AD', x: 0.1, y: 0.13 },
        { text: 'use', x: 0.1, y: 0.16 },
      ),
    ],
    [
      'keeps the hyphens of words that have one',
      'this well-known word is so well-known',
      block(
        1,
        { text: 'this well-known word', x: 0.1, y: 0.1, flowsOn: true },
        { text: 'is so well-', x: 0.1, y: 0.13 },
        { text: 'known', x: 0.1, y: 0.16 },
      ),
    ],
    [
      'keeps lines that could have been longer',
      'Ana Anić\nUlica 1\n11000 Beograd, Srbija',
      block(
        1,
        { text: 'Ana Anić', x: 0.1, y: 0.1 },
        { text: 'Ulica 1', x: 0.1, y: 0.13 },
        { text: '11000 Beograd, Srbija', x: 0.1, y: 0.16 },
      ),
    ],
    [
      'keeps the lines of a closing below a letter',
      'We thank you for your patience, and hope to hear from you soon.\nKind regards\nMarko Marković\nSales Manager',
      block(1, { text: 'We thank you for your patience, and hope to hear from you soon.', x: 0.1, y: 0.1 }),
      block(
        2,
        { text: 'Kind regards', x: 0.1, y: 0.2 },
        { text: 'Marko Marković', x: 0.1, y: 0.23 },
        { text: 'Sales Manager', x: 0.1, y: 0.26 },
      ),
    ],
    [
      'joins the lines of a narrow column',
      'The offices in Novi Sad\nThe Seller of these goods',
      block(1, { text: 'The offices in', x: 0.1, y: 0.2, flowsOn: true }, { text: 'Novi Sad', x: 0.1, y: 0.23 }),
      block(2, { text: 'The Seller of', x: 0.3, y: 0.3, flowsOn: true }, { text: 'these goods', x: 0.3, y: 0.33 }),
    ],
    [
      'puts a tab between cells and each row on its line',
      'Bread\t120\nMilk\t150\nTogether\t\t270',
      cell(0, 0, { text: 'Bread', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: '120', x: 0.5, y: 0.1 }),
      cell(1, 0, { text: 'Milk', x: 0.1, y: 0.2 }),
      cell(1, 1, { text: '150', x: 0.5, y: 0.2 }),
      cell(2, 0, { text: 'Together', x: 0.1, y: 0.3 }),
      cell(2, 2, { text: '270', x: 0.8, y: 0.3 }),
    ],
    [
      'keeps all texts of a cell in their row',
      '2\tAddress\t178.63.90.222 (in May)\t0.84',
      cell(0, 0, { text: '2', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: 'Address', x: 0.2, y: 0.1 }),
      cell(0, 2, { text: '178.63.90.222', x: 0.4, y: 0.1 }),
      cell(0, 2, { text: '(in May)', x: 0.4, y: 0.13 }),
      cell(0, 3, { text: '0.84', x: 0.8, y: 0.1 }),
    ],
    [
      'begins a row behind a cell that reaches over two',
      'Beta 40\t4.0\tNeeds a socket\nBeta 60\t4.2',
      cell(0, 0, { text: 'Beta 40', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: '4.0', x: 0.3, y: 0.1 }),
      cell([0, 1], 2, { text: 'Needs a socket', x: 0.5, y: 0.115 }),
      cell(1, 0, { text: 'Beta 60', x: 0.1, y: 0.13 }),
      cell(1, 1, { text: '4.2', x: 0.3, y: 0.13 }),
    ],
  ])('%s when copied', (_what, copied, ...blocks) => {
    const text = pageOf(...blocks);
    expect(copiedText(text, { start: 0, end: Infinity })).toBe(copied);
  });

  /** Copies what a drag from the first letter of one text to the last one of the other selects. */
  function drag(page: PageText, first: string, last: string) {
    const all = page.slice({ start: 0, end: Infinity });
    const find = (text: string) => {
      const paragraph = page.paragraphs.find((one) => page.slice(one) === text);
      return paragraph?.start ?? all.indexOf(text);
    };
    const from = find(first);
    const to = find(last) + last.length;
    const parts = page.between(
      { character: from, start: from, end: from },
      { character: to - 1, start: to, end: to },
    ) ?? [{ start: Math.min(from, to), end: Math.max(from, to) }];
    expect(page.rects(...parts).length).toBeGreaterThanOrEqual(parts.length);
    return copiedText(page, ...parts);
  }

  it('keeps the lines of an address, also where it stands in a cell', () => {
    const lines = ['Cove Plumbing', 'Harbour Street', 'Falmouth'].map((text, index) => ({ text, x: 0.1, y: 0.1 + 0.03 * index }));
    const page = pageOf(cell(0, 0, ...lines), cell(0, 1, { text: 'Invoice 5518', x: 0.6, y: 0.1 }));
    expect(drag(page, 'Cove Plumbing', 'Falmouth')).toBe('Cove Plumbing\nHarbour Street\nFalmouth');
  });

  it('keeps the lines of one of several blocks side by side, with its heading', () => {
    const blocks = [0, 1].flatMap((column) => {
      const x = 0.1 + 0.4 * column;
      const prices = [`Adults: ${column}`, `Children: ${column}`].map((text, line) => ({ text, x, y: 0.13 + 0.03 * line }));
      return [cell(0, column, { text: `Tickets ${column}`, x, y: 0.1 }), cell(1, column, ...prices)];
    });
    expect(drag(pageOf(...blocks), 'Tickets 1', 'Children: 1')).toBe('Tickets 1\nAdults: 1\nChildren: 1');
  });

  it('keeps the lines of addresses side by side, which are no table', () => {
    const address = (row: number, column: number, name: string) =>
      cell(
        row,
        column,
        { text: name, x: 0.1 + 0.4 * column, y: 0.1 + 0.2 * row },
        { text: 'Harbour Street', x: 0.1 + 0.4 * column, y: 0.13 + 0.2 * row },
      );
    const names = ['Ida Blom', 'Ann Oduya', 'Jo Farouk', 'Al Munro'];
    const labels = names.map((name, index) => address(Math.floor(index / 2), index % 2, name));
    const copied = (...blocks: TextBlock[]) => copiedText(pageOf(...blocks), { start: 0, end: Infinity });
    expect(copied(...labels)).toBe(names.map((name) => `${name}\nHarbour Street`).join('\n'));
    const member = cell(0, 1, { text: '1987', x: 0.9, y: 0.1 });
    expect(copied(labels[0]!, member)).toBe('Ida Blom Harbour Street\t1987');
  });

  it('keeps columns below their heads, and counts only those of the table', () => {
    const at = (row: number, column: number | Span, text: string) =>
      cell(row, column, { text, x: 0.1 + 0.2 * (typeof column === 'number' ? column : column[0]), y: 0.1 + 0.1 * row });
    const head = (column: number, text: string): TextBlock => ({ ...at(2, column, text), kind: 'label' });
    const page = pageOf(
      at(0, 0, 'Invoice'),
      at(0, 1, '1207'),
      head(2, 'Price'),
      head(3, 'Pieces'),
      head(4, 'Sum'),
      ...[at(3, [0, 1], 'Bark mulch, sixty litres'), at(3, 2, '7.20'), at(3, 3, '6'), at(3, 4, '43.20')],
      ...[at(4, 3, 'Total'), at(4, 4, '43.20')],
    );
    expect(copiedText(page, { start: 0, end: Infinity })).toBe(
      'Invoice\t1207\n\tPrice\tPieces\tSum\nBark mulch, sixty litres\t7.20\t6\t43.20\n\t\tTotal\t43.20',
    );
  });

  it('begins each line of a column with its cell, also where one reaches over those beside it', () => {
    const at = (row: number, column: number | Span, text: string) =>
      cell(row, column, { text, x: 0.1 + 0.2 * (typeof column === 'number' ? column : column[0]), y: 0.1 + 0.1 * row });
    const rows = [
      [at(0, 0, '9.00'), at(0, 1, 'Latin'), at(0, 2, 'Music')],
      [at(1, 0, '9.45'), at(1, [1, 2], 'Break')],
      [at(2, 0, '10.15'), at(2, 1, 'Greek'), at(2, 2, 'Sports')],
    ];
    const text = pageOf(...rows.flat());
    const pointed = (block: TextBlock) => {
      const { character, place } = text.nearest(block.bbox.x + 0.001, block.bbox.y + 0.01);
      return { character, start: place, end: place };
    };
    const cells = text.between(pointed(rows[0]![2]!), pointed(rows[2]![2]!))!;
    expect(copiedText(text, ...cells)).toBe('Music\nBreak\nSports');
  });

  it('joins the lines of a cell as its language does', () => {
    const lines = (...texts: string[]) =>
      texts.map((text, index) => ({ text, x: 0.1, y: 0.1 + 0.03 * index, flowsOn: index === 0 }));
    for (const [texts, joined] of [
      [['古紙・段ボー', 'ル'], '古紙・段ボール'],
      [['paper and', 'card'], 'paper and card'],
    ] as const) {
      const page = pageOf(cell(0, 0, ...lines(...texts)), cell(0, 1, { text: '7', x: 0.5, y: 0.1 }));
      expect(copiedText(page, { start: 0, end: Infinity })).toBe(`${joined}\t7`);
    }
  });

  it('keeps the paragraphs of a cell that is taken alone, or stands beside nothing but a date', () => {
    const entry = [
      cell(0, 0, { text: '2016', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: 'Teacher', x: 0.3, y: 0.1 }),
      { ...cell(0, 1, { text: 'Worked with the eldest', x: 0.3, y: 0.13 }), id: 7 },
    ];
    const all = { start: 0, end: Infinity };
    expect(copiedText(pageOf(...entry), { start: 4, end: Infinity })).toBe('Teacher\nWorked with the eldest');
    expect(copiedText(pageOf(...entry), all)).toBe('2016\tTeacher\nWorked with the eldest');
    const pay = cell(0, 2, { text: '90', x: 0.8, y: 0.1 });
    expect(copiedText(pageOf(...entry, pay), all)).toBe('2016\tTeacher Worked with the eldest\t90');
  });

  it('counts the columns of each table by themselves', () => {
    const at = (row: number, columns: Span, y: number, text: string) =>
      cell(row, columns, { text, x: 0.1 + 0.2 * columns[0], y });
    const facts = [
      [at(0, [1, 1], 0.1, 'Order'), at(0, [3, 3], 0.1, '2028-041')],
      [at(1, [1, 1], 0.13, 'Work'), at(1, [2, 3], 0.13, 'Tuning before Easter')],
    ];
    const names = ['No.', 'Work', 'Hours', 'Euro'];
    const table = [names, ['1', 'Pipes', '14', '99.00'], ['2', 'Motor', '', '36.50']].map((texts, row) =>
      texts.flatMap((text, column) =>
        text ? [at(2 + row, [column, column], 0.25 + 0.03 * row, text)] : [],
      ),
    );
    expect(copiedText(pageOf(...facts.flat(), ...table.flat()), { start: 0, end: Infinity })).toBe(
      'Order\t2028-041\nWork\tTuning before Easter\nNo.\tWork\tHours\tEuro\n1\tPipes\t14\t99.00\n2\tMotor\t\t36.50',
    );
  });

  it('copies two languages side by side in rows, however long their sentences are', () => {
    const told = (row: number, column: number, ...texts: string[]): TextBlock => {
      const lines = texts.map((text, line) => ({
        text,
        x: 0.1 + 0.4 * column,
        y: 0.1 + 0.1 * row + 0.03 * line,
        flowsOn: line + 1 < texts.length,
      }));
      return { ...cell(row, column, ...lines), kind: 'running' };
    };
    const page = pageOf(
      told(0, 0, 'The rent is due', 'each Monday.'),
      told(0, 1, 'Die Miete ist', 'montags fällig.'),
      told(1, 0, 'No fires', 'are allowed.'),
      told(1, 1, 'Feuer machen', 'ist verboten.'),
    );
    expect(copiedText(page, { start: 0, end: Infinity })).toBe(
      'The rent is due each Monday.\tDie Miete ist montags fällig.\nNo fires are allowed.\tFeuer machen ist verboten.',
    );
  });

  it('puts no tab between sentences of two columns above a table', () => {
    const told = (text: string, columns: Span): TextBlock => {
      const x = 0.1 + 0.2 * columns[0];
      const lines = [
        { text, x, y: 0.1, flowsOn: true },
        { text: 'home.', x, y: 0.13 },
      ];
      return { ...cell(0, columns, ...lines), kind: 'running' };
    };
    const amounts = ['1', '2', '3', '4'].map((text, column) =>
      cell(1, column, { text, x: 0.1 + 0.2 * column, y: 0.2 }),
    );
    const page = pageOf(told('They went', [0, 1]), told('We stayed at', [2, 3]), ...amounts);
    expect(copiedText(page, { start: 0, end: Infinity })).toBe('They went home.\nWe stayed at home.\n1\t2\t3\t4');
  });

  it('goes down one list of two, also where the other one ends before', () => {
    const recipe = pageOf(
      block(1, { text: 'flour', x: 0.1, y: 0.1 }),
      { ...block(2, { text: 'Mix it all.', x: 0.4, y: 0.1 }), kind: 'running' },
      block(3, { text: 'salt', x: 0.1, y: 0.14 }),
      { ...block(4, { text: 'Bake it.', x: 0.4, y: 0.15 }), kind: 'running' },
      block(5, { text: 'yeast', x: 0.1, y: 0.18 }),
      block(6, { text: 'honey', x: 0.1, y: 0.22 }),
    );
    expect(drag(recipe, 'flour', 'honey')).toBe('flour\nsalt\nyeast\nhoney');
    expect(drag(recipe, 'Mix it all.', 'Bake it.')).toBe('Mix it all.\nBake it.');
    expect(drag(recipe, ' it all.', 'Bake ')).toBe('it all.\nBake');
  });

  it('takes all of a table between texts that stand beside others', () => {
    const invoice = pageOf(
      block(1, { text: 'Ida Blom', x: 0.1, y: 0.1 }),
      block(2, { text: 'Invoice 12', x: 0.6, y: 0.1 }),
      cell(0, 0, { text: 'Door', x: 0.1, y: 0.2 }),
      cell(0, 1, { text: '228.00', x: 0.6, y: 0.2 }),
      block(3, { text: 'Thank you', x: 0.1, y: 0.3 }),
      block(4, { text: 'Page 1', x: 0.6, y: 0.3 }),
    );
    expect(drag(invoice, 'Ida Blom', 'Thank you')).toBe('Ida Blom\nInvoice 12\nDoor\t228.00\nThank you');
  });

  it('copies a sentence that goes on in the next column as one', () => {
    const copied = (flowsOn: boolean, kind: 'running' | 'footer') => {
      const next = { ...block(2, { text: 'then left.', x: 0.5, y: 0.1 }), kind };
      return copiedText(pageOf(block(1, { text: 'They met and', x: 0.1, y: 0.1, flowsOn }), next), { start: 0, end: Infinity });
    };
    expect(copied(true, 'running')).toBe('They met and then left.');
    expect(copied(false, 'running')).toBe('They met and\nthen left.');
    expect(copied(true, 'footer')).toBe('They met and\nthen left.');
  });

  it('goes down one language of two that stand side by side', () => {
    const told = (row: number, column: number, text: string): TextBlock => ({
      ...cell(row, column, { text, x: 0.1 + 0.4 * column, y: 0.1 + 0.03 * row }),
      kind: row % 2 === 0 ? 'label' : 'running',
    });
    const contract = pageOf(
      ...['Article 1', 'It ends.', 'Article 2', 'It begins.'].flatMap((text, row) => [
        told(row, 0, text),
        told(row, 1, text.replace('It', 'Es').replace('cle', 'kel')),
      ]),
    );
    expect(drag(contract, 'Artikel 1', 'Es begins.')).toBe('Artikel 1\nEs ends.\nArtikel 2\nEs begins.');
  });

  it('goes along the rows of a table, or down one of its columns', () => {
    const rows = [
      ['Paper', '12', '4.50'],
      ['Ink', '2', '41.75'],
      ['Staples', '5', '2.10'],
    ];
    const table = pageOf(
      block(1, { text: 'What we have sent you in the last month', x: 0.1, y: 0.05 }),
      ...rows.flatMap((cells, row) =>
        cells.map((text, column) => cell(row, column, { text, x: 0.1 + 0.2 * column, y: 0.1 + 0.03 * row })),
      ),
      block(2, { text: 'Please pay within a fortnight to our account', x: 0.1, y: 0.3 }),
    );
    expect(drag(table, 'Staples', '2.10')).toBe('Staples\t5\t2.10');
    expect(drag(table, '2.10', 'Staples')).toBe('Staples\t5\t2.10');
    expect(drag(table, '12', '5')).toBe('12\n2\n5');
    expect(drag(table, 'Ink', '2.10')).toBe('Ink\t2\t41.75\nStaples\t5\t2.10');
    expect(drag(table, 'What we have sent you in the last month', 'Ink')).toContain('12\t4.50\nInk');
    expect(drag(table, '41.75', 'Please pay within a fortnight to our account')).toContain('Staples\t5');
    const paper = table.slice({ start: 0, end: Infinity }).indexOf('Paper');
    expect(table.slice({ start: 0, end: table.nextLine(paper, false, 1)!.place })).toMatch(/4\.50$/);
  });

  it('takes whole rows from a table into the text around it, and none of the notes beside that', () => {
    const page = pageOf(
      { ...block(1, { text: 'These are our prices', x: 0.1, y: 0.05 }), kind: 'running' },
      cell(0, 0, { text: 'Rye', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: '3.40', x: 0.5, y: 0.1 }),
      cell(1, 0, { text: 'Plum', x: 0.1, y: 0.13 }),
      cell(1, 1, { text: '2.20', x: 0.5, y: 0.13 }),
      { ...block(2, { text: 'by the way', x: 0.8, y: 0.13 }), kind: 'note' },
      { ...block(3, { text: 'Order until noon', x: 0.1, y: 0.2 }), kind: 'running' },
      cell(2, 2, { text: 'Day', x: 0.1, y: 0.3 }),
      cell(2, 3, { text: 'Hours', x: 0.5, y: 0.3 }),
    );
    expect(drag(page, 'Rye', 'Order until')).toBe('Rye\t3.40\nPlum\t2.20\nOrder until');
    expect(drag(page, 'prices', 'Plum')).toBe('prices\nRye\t3.40\nPlum');
    expect(drag(page, 'Plum', 'Hours')).toBe('Plum\t2.20\nOrder until noon\nDay\tHours');
  });

  it('keeps what stands below each other in a table so when copied', () => {
    const table = pageOf(
      cell(0, 0, { text: 'Item', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: 'Price', x: 0.4, y: 0.1 }),
      cell(0, 2, { text: 'Off', x: 0.6, y: 0.1 }),
      cell(0, 3, { text: 'Sum', x: 0.8, y: 0.1 }),
      cell(1, 0, { text: 'Oil', x: 0.1, y: 0.13 }),
      cell(1, [1, 2], { text: '5.00', x: 0.4, y: 0.13 }),
      cell(1, 3, { text: '5.00', x: 0.8, y: 0.13 }),
      cell(2, 2, { text: 'Total', x: 0.6, y: 0.16 }),
      cell(2, 3, { text: '9.00', x: 0.8, y: 0.16 }),
    );
    expect(drag(table, 'Item', '9.00')).toBe('Item\tPrice\tOff\tSum\nOil\t5.00\t\t5.00\n\t\tTotal\t9.00');
    expect(drag(table, 'Total', '9.00')).toBe('Total\t9.00');
  });

  it('takes cells of several lines whole, and copies a row as one line', () => {
    const table = pageOf(
      cell(
        0,
        0,
        { text: 'Oak shelves,', x: 0.1, y: 0.1, flowsOn: true },
        { text: 'made to fit', x: 0.1, y: 0.125 },
      ),
      cell(0, 1, { text: '24', x: 0.4, y: 0.1 }),
      cell(0, 2, { text: '912.00', x: 0.6, y: 0.1 }),
      cell(1, 0, { text: 'Door', x: 0.1, y: 0.16 }),
      cell(1, 1, { text: '6', x: 0.4, y: 0.16 }),
      cell(1, 2, { text: '228.00', x: 0.6, y: 0.16 }),
    );
    expect(drag(table, 'Oak', '912.00')).toBe('Oak shelves, made to fit\t24\t912.00');
    expect(drag(table, 'Oak', 'Door')).toBe('Oak shelves, made to fit\nDoor');
  });

  it('copies all texts of a cell in one line, also down a column', () => {
    const table = pageOf(
      cell(0, 0, { text: '9:00', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: 'Ida Blom,', x: 0.4, y: 0.1 }),
      cell(0, 1, { text: 'Mayor', x: 0.4, y: 0.13 }),
      cell(1, 0, { text: '9:30', x: 0.1, y: 0.18 }),
      cell(1, 1, { text: 'Al Munro', x: 0.4, y: 0.18 }),
    );
    expect(drag(table, 'Ida Blom,', 'Al Munro')).toBe('Ida Blom, Mayor\nAl Munro');
  });

  it('goes down the part of a table that a wide heading stands above', () => {
    const table = pageOf(
      cell(0, [1, 2], { text: '2026', x: 0.4, y: 0.1 }),
      cell(0, 3, { text: '2025', x: 0.7, y: 0.1 }),
      cell(1, 0, { text: 'Iron', x: 0.1, y: 0.13 }),
      cell(1, 1, { text: '11', x: 0.3, y: 0.13 }),
      cell(1, 2, { text: '12', x: 0.5, y: 0.13 }),
      cell([1, 2], 3, { text: '13', x: 0.7, y: 0.145 }),
      cell(2, 0, { text: 'Zinc', x: 0.1, y: 0.16 }),
      cell(2, 1, { text: '21', x: 0.3, y: 0.16 }),
      cell(2, 2, { text: '22', x: 0.5, y: 0.16 }),
    );
    expect(drag(table, '2026', '22')).toBe('2026\n11\t12\n21\t22');
    expect(drag(table, 'Zinc', '13')).toBe('Zinc\t21\t22\t13');
  });

  it('keeps to the column where the pointer goes a little beyond its words', () => {
    const table = pageOf(
      ...['12 ', '2 '].map((text, row) => cell(row, 0, { text, x: 0.1, y: 0.1 + 0.03 * row })),
      ...['ham', 'eggs'].map((text, row) => cell(row, 1, { text, x: 0.14, y: 0.1 + 0.03 * row })),
    );
    const behind = { character: 4, start: 5, end: 5 };
    expect(copiedText(table, ...table.between({ character: 0, start: 0, end: 0 }, behind)!)).toBe('12\n2');
  });

  it('reads the rows of a Hebrew table from the right, with the last number', () => {
    const table = pageOf(
      cell(0, 2, { text: '75.00', x: 0.1, y: 0.1 }),
      cell(0, 1, { text: '12', x: 0.4, y: 0.1 }),
      cell(0, 0, { text: 'נייר לבן', x: 0.8, y: 0.1, way: 'left' }),
    );
    const at = (x: number) => {
      const { character, place } = table.nearest(x, 0.11);
      return { character, start: place, end: place };
    };
    expect(copiedText(table, ...table.between(at(0.799), at(0.101))!)).toBe('נייר לבן\t12\t75.00');
  });
});
