import { expect, it } from 'vitest';
import { paperLike, papers, placePage, printSheets } from './paper';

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
