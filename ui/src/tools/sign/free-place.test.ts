import { expect, it } from 'vitest';
import type { Rect } from '../../viewer/places';
import { freeArea, freePartOf } from './free-place';

const size = { width: 0.35, height: 0.1 };

function pageWith(...drawn: Rect[]) {
  const [width, height] = [300, 400];
  const data = new Uint8ClampedArray(width * height * 4).fill(250);
  for (const area of drawn)
    for (let y = Math.round(area.y * height); y < (area.y + area.height) * height; y++)
      for (let x = Math.round(area.x * width); x < (area.x + area.width) * width; x++)
        data[(y * width + x) * 4] = 40;
  return { data, width, height };
}

const across = (y: number, height: number) => ({ x: 0.1, y, width: 0.8, height });
const speck = { x: 0.7, y: 0.87, width: 0.001, height: 0.001 };
const right = { x: 0.4, y: 0.7, width: 0.5, height: 0.25 };

it.each([
  ['where people sign', [], [], { x: 0.57, y: 0.82 }],
  ['there in spite of a speck', [speck], [], { x: 0.57, y: 0.82 }],
  ['above a footer', [across(0.88, 0.02)], [], { x: 0.57, y: 0.76 }],
  ['above a line, however thin', [across(0.1, 0.5), across(0.85, 0.0025)], [], { x: 0.57, y: 0.74 }],
  ['beside a picture', [{ ...right, x: 0.5, width: 0.45 }], [], { x: 0.13, y: 0.82 }],
  ['outside of an empty field', [], [right], { x: 0.57, y: 0.58 }],
])('a signature goes %s', (_, drawn, taken, place) => {
  const found = freeArea(pageWith(...drawn), [size], taken)!;
  expect(Math.abs(found.x - place.x)).toBeLessThan(0.015);
  expect(Math.abs(found.y - place.y)).toBeLessThan(0.015);
});

const lines = Array.from({ length: 30 }, (_, line) => across(line / 30, 0.01));
const smaller = { width: 0.27, height: 0.06 };

it('a signature is smaller where only that finds room', () => {
  const withGap = lines.filter(({ y }) => y < 0.2 || y > 0.25);
  const found = freeArea(pageWith(...withGap), [size, smaller], [])!;
  expect(found).toMatchObject(smaller);
  expect(found.y).toBeGreaterThan(0.18);
  expect(found.y + found.height).toBeLessThan(0.27);
});

it('a full page has no place for a signature', () => {
  expect(freeArea(pageWith(...lines), [size, smaller], [])).toBeUndefined();
});

it.each([
  ['above a line and a name', [across(0.55, 0.003), across(0.57, 0.02)], 0.5, 0.55],
  ['below a word', [across(0.5, 0.02)], 0.52, 0.6],
  ['all over an empty field', [], 0.5, 0.6],
  ['all over a full one', [across(0.52, 0.02), across(0.56, 0.02)], 0.5, 0.6],
])('in a field, a signature goes %s', (_, drawn, top, bottom) => {
  const found = freePartOf(pageWith(...drawn), across(0.5, 0.1));
  expect(Math.abs(found.y - top)).toBeLessThan(0.006);
  expect(Math.abs(found.y + found.height - bottom)).toBeLessThan(0.006);
});
