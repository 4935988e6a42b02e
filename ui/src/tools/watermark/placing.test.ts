import { expect, test } from 'vitest';
import { partThatFits } from './placing';

const page = { width: 600, height: 800 };

test.each([
  ['short', { width: 300, height: 80 }, 45, 1],
  ['upright', { width: 1140, height: 80 }, 0, 0.5],
  ['along the longer side', { width: 1520, height: 10 }, -90, 0.5],
  ['askew', { width: 1000, height: 140 }, 45, 0.707],
])('a watermark keeps to its page: %s', (_, mark, degrees, part) => {
  expect(partThatFits(page, mark, degrees)).toBeCloseTo(part, 3);
});
