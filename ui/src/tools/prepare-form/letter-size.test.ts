import { expect, it } from 'vitest';
import type { PlacedField } from '../../forms/fields';
import { letterSizeFor } from './letter-size';

const page = { id: 1, width: 600, height: 800, look: 1 } as PlacedField['page'];
const at = (points: number, height: number) => ({
  page,
  rect: { x: 0, y: points / 800, width: 0.2, height: height / 800 },
});

it('gives the fields of a row letters of one size, however they were drawn', () => {
  const sizes = [16, 19, 24].map((height) => letterSizeFor(at(100, height), []));
  expect(sizes).toEqual([12, 12, 12]);
  const beside = { ...at(98, 20), field: { fontSizePt: 9 } } as PlacedField;
  expect(letterSizeFor(at(100, 17), [beside])).toBe(9);
  expect(letterSizeFor(at(130, 17), [beside])).toBe(12);
  expect(letterSizeFor(at(100, 15), [])).toBe(10);
  expect(letterSizeFor(at(100, 5), [])).toBe(0);
});
