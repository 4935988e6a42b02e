import { describe, expect, it } from 'vitest';
import { GridLayout } from './grid';
import { describePages, pagesIn, parsePageRanges } from './page-ranges';
import { orderAfterMove, pickPage } from './selection';

describe('page ranges', () => {
  it.each([
    ['1-3, 5', [0, 1, 2, 4]],
    ['5 ; 1 – 2', [4, 0, 1]],
    ['8-', [7, 8, 9]],
    ['-2', [0, 1]],
    ['10', [9]],
  ])('reads "%s"', (input, expected) => {
    expect(pagesIn(parsePageRanges(input, 10)!)).toEqual(expected);
  });

  it.each(['', ' ', '0', '11', '3-2', '1-11', 'a', '1-2-3', '-', '1.5', '1,x'])(
    'refuses "%s"',
    (input) => expect(parsePageRanges(input, 10)).toBeUndefined(),
  );

  it('writes pages as ranges', () => {
    expect(describePages([0, 1, 2, 4, 6, 7])).toBe('1–3, 5, 7–8');
  });
});

describe('moving pages', () => {
  it.each([
    { moved: [0], target: 2, order: [1, 0, 2, 3] },
    { moved: [3], target: 0, order: [3, 0, 1, 2] },
    { moved: [0, 2], target: 4, order: [1, 3, 0, 2] },
    { moved: [1, 3], target: 2, order: [0, 1, 3, 2] },
    { moved: [1], target: 1, order: [0, 1, 2, 3] },
  ])('puts $moved before $target', ({ moved, target, order }) => {
    expect(orderAfterMove(4, moved, target)).toEqual(order);
  });
});

describe('selecting pages', () => {
  const ids = [10, 11, 12, 13];
  const pick = (selected: number[], from: number, to: number, toggle: boolean, extend: boolean) => [
    ...pickPage(ids, new Set(selected), from, to, { toggle, extend }),
  ];

  it('follows Ctrl and Shift', () => {
    expect(pick([10, 11], 0, 2, false, false)).toEqual([12]);
    expect(pick([10, 11], 0, 1, true, false)).toEqual([10]);
    expect(pick([10], 0, 2, false, true)).toEqual([10, 11, 12]);
    expect(pick([13], 2, 1, true, true)).toEqual([13, 11, 12]);
  });
});

describe('thumbnail grid', () => {
  const pages = Array.from({ length: 7 }, () => ({ width: 100, height: 141 }));

  it('finds the gap nearest to the pointer', () => {
    const grid = new GridLayout(pages, 100, 380);
    expect(grid.columns).toBe(3);
    const { left, top } = grid.cell(4);
    expect(grid.gapAt(left + 10, top + 20)).toBe(4);
    expect(grid.gapAt(left + 90, top + 20)).toBe(5);
    expect(grid.gapAt(5000, top + 5000)).toBe(7);
    const column = new GridLayout(pages, 100, 150);
    expect(column.gapAt(20, column.cell(3).top + 10)).toBe(3);
    expect(column.gapAt(20, column.cell(3).top + 120)).toBe(4);
  });
});
