import { expect, it, vi } from 'vitest';
import type { TextRun, TypedLine, TypedLines } from '../../bridge/text';
import type { SetPiece } from './set-lines';

// Every letter is as wide as it is high.
const measureText = (text: string) => ({ width: 2000 * text.length });
vi.stubGlobal('document', { createElement: () => ({ getContext: () => ({ measureText }) }) });
const { setLines } = await import('./set-lines');

const run = { size: 1 } as TextRun;
const piece = (text: string) => ({ text, run, size: 1, changes: {}, family: 'serif' }) as SetPiece;
const line = (baseline: number, text: string, start = 0): TypedLine => ({
  baseline,
  texts: [{ text, start, width: text.length, rise: 0, letterSpacing: 0, size: 1, lineSize: 1 }],
});
const placed = (text: string, columns: TypedLine[][], here = columns.at(-1)!.length) =>
  setLines([piece(text)], { columns, here } as TypedLines, 0)?.map((one) => [
    one.text,
    one.aside + one.shift,
    one.baseline,
    one.newLine,
    one.isOverleaf,
  ]);

it('gives an empty line its place', () => {
  // The last line feed is the web view's own.
  expect(placed('one\n\n', [[line(0, 'one'), line(2, '', 5)]])).toEqual([
    ['one\n', 0, 0, undefined, false],
    ['\n', 5, 2, undefined, false],
  ]);
  expect(placed('\none', [[line(0, ''), line(2, 'one')]])).toEqual([
    ['\n', 0, 0, undefined, false],
    ['one', 0, 2, undefined, false],
  ]);
});

it('sets words in the next column, and none for a page that is not to be seen', () => {
  const columns = [[line(0, 'one'), line(2, 'two')], [line(-9, 'three', 20), line(-7, 'four', 20)]];
  expect(placed('one two three four', columns, 1)).toEqual([
    ['one ', 0, 0, undefined, false],
    ['two ', 0, 2, 'plain', false],
    ['three ', 20, -9, 'plain', false],
    ['four', 20, -7, 'plain', true],
  ]);
});

it('waits for the lines of what has been typed since', () => {
  expect(placed('one more', [[line(0, 'one')]])).toBeUndefined();
  expect(placed('one\nmore', [[line(0, 'one'), line(2, '')]])).toBeUndefined();
});

it('shows what is typed behind a raised mark as large as its line', () => {
  const texts = [
    { ...line(0, 'sum').texts[0]!, size: 11, lineSize: 11 },
    { ...line(0, '2', 3).texts[0]!, rise: 4, size: 6, lineSize: 11 },
    { ...line(0, ' So', 4).texts[0]!, size: 11, lineSize: 11 },
  ];
  const typed = [piece('sum'), { ...piece('2 So'), size: 6 }];
  const set = { columns: [[{ baseline: 0, texts }]], here: 1 } as unknown as TypedLines;
  expect(setLines(typed, set, 0)?.map(({ text, size }) => [text, size])).toEqual([
    ['sum', 11],
    ['2', 6],
    [' So', 11],
  ]);
});
