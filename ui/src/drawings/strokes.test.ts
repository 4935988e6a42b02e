import { expect, it } from 'vitest';
import { lineEnd } from './line-frame';
import { smooth } from './pen';

const page = { id: 1, look: 1, width: 400, height: 200 };

it('keeps a line straight in points, not in fractions, and on the page', () => {
  const end = (x: number, y: number) => lineEnd([0.5, 0.5], { x, y }, page, true);
  const expectEnd = (found: number[], x: number, y: number) => {
    expect(found[0]).toBeCloseTo(x);
    expect(found[1]).toBeCloseTo(y);
  };
  expectEnd(end(0.75, 0.52), 0.75, 0.5);
  expectEnd(end(0.6, 0.7), 0.6, 0.7);
  expectEnd(end(0.9, 1.4), 0.75, 1);
});

it('makes a pen stroke round, through the places it was led to', () => {
  const corner = [0.1, 0.1, 0.3, 0.1, 0.3, 0.5];
  const drawn = smooth(corner, page);
  const pairs = drawn.flatMap((x, at) => (at % 2 === 0 ? [[x * 400, drawn[at + 1]! * 200]] : []));
  for (const place of [[40, 20], [120, 20], [120, 100]])
    expect(pairs.some(([x, y]) => Math.hypot(x! - place[0]!, y! - place[1]!) < 0.01)).toBe(true);
  const steps = pairs.slice(1).map(([x, y], at) => Math.hypot(x! - pairs[at]![0]!, y! - pairs[at]![1]!));
  expect(Math.max(...steps)).toBeLessThan(6);
});
