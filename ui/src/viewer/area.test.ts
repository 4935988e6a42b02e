import { describe, expect, it } from 'vitest';
import { areaBetween, moveArea, resizeArea, resizeTurned, scaleArea } from './area';
import type { Rect } from './places';

const area = { x: 0.2, y: 0.4, width: 0.4, height: 0.2 };
const least = { width: 0.1, height: 0.1 };

function expectRect(found: Rect, x: number, y: number, width: number, height: number) {
  const sides = [found.x, found.y, found.width, found.height];
  [x, y, width, height].forEach((side, index) => expect(sides[index]).toBeCloseTo(side, 9));
}

describe('an area on a page', () => {
  it('stays within the page when it is moved', () => {
    expectRect(moveArea(area, 0.1, -0.1), 0.3, 0.3, 0.4, 0.2);
    expectRect(moveArea(area, 5, -5), 0.6, 0, 0.4, 0.2);
  });

  it('moves the edges of a handle, up to its least size and to the edge of the page', () => {
    expectRect(resizeArea(area, { x: 1, y: 0 }, 0.1, 0.1, least), 0.2, 0.4, 0.5, 0.2);
    expectRect(resizeArea(area, { x: -1, y: -1 }, 9, -9, least), 0.5, 0, 0.1, 0.6);
  });

  it('keeps its shape and the opposite corner when it is scaled', () => {
    expectRect(scaleArea(area, { x: 1, y: 1 }, 0.2, 0, least), 0.2, 0.4, 0.6, 0.3);
    expectRect(scaleArea(area, { x: -1, y: -1 }, -9, 0, least), 0, 0.3, 0.6, 0.3);
    expectRect(scaleArea(area, { x: 1, y: -1 }, -9, 9, least), 0.2, 0.5, 0.2, 0.1);
  });

  it('lies between two points in any order, cut off at the page', () => {
    expectRect(areaBetween({ x: 0.5, y: 2 }, { x: -1, y: 0.5 }), 0, 0.5, 0.5, 0.5);
    expectRect(areaBetween({ x: 1, y: 0 }, { x: 1, y: 0 }, least), 0.9, 0, 0.1, 0.1);
  });
});

it('keeps what lies opposite the handle in place when an area is shown turned', () => {
  const page = { width: 200, height: 100 };
  const drag = (dx: number, dy: number) => resizeArea(area, { x: 1, y: 0 }, dx, dy, least);
  // Turned clockwise by a quarter, its right side is below: 80 by 20 points about 80, 50.
  const resized = resizeTurned(area, 90, page, [0, 0.2], drag);
  expectRect(resized, 0.15, 0.5, 0.5, 0.2);
});
