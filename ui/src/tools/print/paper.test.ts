import { expect, it } from 'vitest';
import { paperLike, papers, placePage, printSheets, sideOf } from './paper';

const a4 = papers[0]!.size;

it('knows paper by its size, lying too', () => {
  expect(paperLike({ width: 595, height: 842 })?.name).toBe('a4');
  expect(paperLike({ width: 792, height: 612 })?.name).toBe('letter');
  expect(paperLike({ width: 500, height: 500 })).toBeUndefined();
});

it('puts pages in the middle as they are, and makes all smaller when one is too large', () => {
  const small = { width: 400, height: 600 };
  const wide = { width: 842, height: 595 };
  expect(placePage(small, a4, [small, wide]).scale).toBe(1);
  expect(placePage(wide, a4, [small, wide]).sheet.width).toBeCloseTo(a4.height);
  const large = { width: 842, height: 1191 };
  const placed = placePage(small, a4, [small, large]);
  expect(placed.rect.height).toBeCloseTo(a4.height - 36, 0);
  expect(printSheets([1, 0], [small, large], a4).map((sheet) => sheet.pageNumber)).toEqual([2, 1]);
});

it('counts the paper, not the pages, when both sides are printed', () => {
  const sides = (indices: number[]) => {
    const sheets = printSheets(indices, [a4, a4, a4], a4);
    return sheets.map((_, place) => {
      const { sheet, sheetCount, isBack } = sideOf(sheets, place);
      return `${sheet}/${sheetCount} ${isBack ? 'back' : 'front'}`;
    });
  };
  expect(sides([0, 1, 2])).toEqual(['1/2 front', '1/2 back', '2/2 front']);
  expect(sides([2, 1, 0])).toEqual(['1/2 front', '2/2 back', '2/2 front']);
});
