import { expect, it } from 'vitest';
import type { TextRun } from '../../bridge/text';
import { type Piece, endOfLine, restyled, stretchAround, toRuns } from './edited-text';

const run = {
  fontFlags: { bold: false, italic: true, serif: true, monospace: false },
} as TextRun;
const piece = (text: string, more: Partial<Piece> = {}): Piece => ({ text, run, changes: {}, ...more });
const untouched = { color: null, fontSize: null, fontFlags: null, fontFamily: null };

it('hands back the lines of the document, and breaks that people have typed', () => {
  const pieces = [piece('most popu-'), piece('\u200blar', { break: '\u200b' }), piece(' words', { break: ' ' })];
  expect(toRuns(pieces)).toEqual([{ text: 'most popu-\nlar\nwords', ...untouched }]);
  expect(toRuns([piece('popu'), piece('\u00ad', { break: '\u00ad' }), piece('lar')])).toEqual([
    { text: 'popu-\nlar', ...untouched },
  ]);
  // The blank was deleted, and with it the end of the line.
  expect(toRuns([piece('one'), piece('two', { break: ' ' }), piece('\nthree')])).toEqual([
    { text: 'onetwo\nthree', ...untouched },
  ]);
  expect(toRuns([])).toEqual([{ text: '', ...untouched }]);
});

it('ends a line before the blank that it was broken at', () => {
  expect(endOfLine('one two', 4)).toBe(3);
  expect(endOfLine('one \u200btwo', 5)).toBe(3);
  expect(endOfLine('one two', 3)).toBe(3);
  expect(endOfLine('one \ntwo', 4)).toBe(4);
  expect(endOfLine('one ', 4)).toBe(4);
});

it('finds what a repeated press selects', () => {
  const text = 'A NOTICE: you\u00adrs\nand mine';
  const selected = (letter: number, unit: 'word' | 'paragraph') => {
    const { start, end } = stretchAround(text, letter, unit);
    return text.slice(start, end);
  };
  expect([2, 7].map((letter) => selected(letter, 'word'))).toEqual(['NOTICE', 'NOTICE']);
  expect(selected(14, 'word')).toBe('you\u00adrs');
  expect(selected(3, 'paragraph')).toBe('A NOTICE: you\u00adrs');
  expect(selected(99, 'paragraph')).toBe('and mine');
});

it('changes the looks of selected letters only', () => {
  const pieces = restyled([piece('one'), piece(' two three', { break: ' ' })], 2, 7, { bold: true });
  const fontFlags = { ...run.fontFlags, bold: true };
  expect(toRuns(pieces)).toEqual([
    { ...untouched, text: 'on' },
    { ...untouched, text: 'e\ntwo', fontFlags },
    { ...untouched, text: ' three' },
  ]);
  const plain = restyled(pieces, 0, 99, { bold: false, fontSize: 20 });
  expect(toRuns(plain)).toEqual([
    { ...untouched, text: 'one\ntwo three', fontSize: 20, fontFlags: run.fontFlags },
  ]);
});
