import { describe, expect, it } from 'vitest';
import type { TextRun } from '../../bridge/text';
import {
  type Piece,
  endOfLine,
  replacedIn,
  restyled,
  retyped,
  stretchAround,
  toRuns,
  withoutBreaks,
  withoutLastFeed,
} from './edited-text';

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

it('leaves out what nobody has typed', () => {
  const textOf = (pieces: readonly Piece[]) => toRuns(pieces).map(({ text }) => text).join('');
  expect(textOf(withoutLastFeed([piece('one'), piece('\n\n')]))).toBe('one\n');
  expect(textOf(withoutLastFeed([piece('one')]))).toBe('one');
  // The page has its lines otherwise by now.
  const broken = [piece('most popu'), piece('\u00adlar', { break: '\u00ad' }), piece(' words', { break: ' ' })];
  expect(textOf(withoutBreaks([...broken, piece('\nhere')]))).toBe('most popular words\nhere');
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

describe('typing beside bold words', () => {
  const texts = ['I, ', 'Helen Marlowe', ', born'];
  const [plain, bold, rest] = texts.map((text) => ({ ...run, text }));
  const runs = [plain!, bold!, rest!];
  const pieces = runs.map((each) => piece(each.text, { run: each }));
  const boldIn = (present: readonly Piece[]) =>
    present.flatMap(({ run: each, text }) => (each === bold ? text : [])).join('');

  it.each([
    ['behind them', 'I, Helen Marlowe-Jones, born', 22, 'Helen Marlowe-Jones'],
    ['in front of them', 'I, Mrs Helen Marlowe, born', 7, 'Helen Marlowe'],
    ['in front of all', 'Yes, I, Helen Marlowe, born', 5, 'Helen Marlowe'],
    ['in their place', 'I, Ann, born', 6, 'Ann'],
    ['in place of the first of them', 'I, Ann Marlowe, born', 6, 'Ann Marlowe'],
    ['in place of what stands before them', 'You, Helen Marlowe, born', 5, 'Helen Marlowe'],
    ['the letter that follows', 'I, Helen Marlowe,, born', 17, 'Helen Marlowe,'],
  ])('%s', (_where, text, caret, expected) => {
    const typed = retyped(pieces, text, caret);
    expect(typed.map((each) => each.text).join('')).toBe(text);
    expect(boldIn(typed)).toBe(expected);
    // The engine hears of just that.
    const [old, present] = [texts.join(''), toRuns(typed).map((each) => each.text).join('')];
    let [told, at] = ['', 0];
    for (const [formerStart, formerEnd, start, end] of replacedIn(runs, typed)) {
      told += old.slice(at, formerStart) + present.slice(start, end);
      at = formerEnd;
    }
    expect(told + old.slice(at)).toBe(text);
  });

  it('once they were deleted', () => {
    const deleted = retyped(pieces, 'I, , born', 3);
    expect(boldIn(retyped(deleted, 'I, A, born', 4))).toBe('');
    expect(boldIn(retyped(deleted, 'I, A, born', 4, pieces[1]))).toBe('A');
  });
});

it('tells what was replaced in each text of the document', () => {
  const [one, other] = ['popu-', '\nlar words'].map((text) => ({ text }) as TextRun);
  const broken = [piece('popu', { run: one }), piece('\u00ad', { run: other, break: '\u00ad' })];
  const replaced = (text: string) => replacedIn([one!, other!], [...broken, piece(text, { run: other })]);
  expect(replaced('lar words')).toEqual([]);
  expect(replaced('lar new words')).toEqual([[10, 10, 10, 14]]);
  const inFront = [piece('un', { run: one }), piece('popu-', { run: one }), piece('\nlar words', { run: other })];
  expect(replacedIn([one!, other!], inFront)).toEqual([[0, 1, 0, 3]]);
});
