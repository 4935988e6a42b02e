import { describe, expect, it } from 'vitest';
import { type Frame, type PagePlace, type Rect, framedRect, fromPoints, seenRect, toPoints } from './places';

const rect = (x: number, y: number, width: number, height: number): Rect => ({ x, y, width, height });

function expectRect(found: Rect, expected: Rect) {
  for (const side of ['x', 'y', 'width', 'height'] as const)
    expect(found[side]).toBeCloseTo(expected[side], 9);
}

describe('places on a page', () => {
  // The area is the top left quarter as displayed; the page is 600 by 800 before it is turned.
  it.each([
    { rotation: 0, points: [0, 400, 300, 800] },
    { rotation: 90, points: [0, 0, 300, 400] },
    { rotation: 180, points: [300, 0, 600, 400] },
    { rotation: 270, points: [300, 400, 600, 800] },
  ])('are found on a page turned by $rotation degrees', ({ rotation, points }) => {
    const place: PagePlace = { media: [0, 0, 600, 800], visible: [0, 0, 600, 800], rotation };
    expect(toPoints(place, 'visible', rect(0, 0, 0.5, 0.5))).toEqual(points);
  });

  // A sheet that begins at (10, 20), of which the upper right quarter is displayed, turned clockwise.
  const place: PagePlace = { media: [10, 20, 210, 420], visible: [110, 220, 210, 420], rotation: 90 };

  it.each<{ frame: Frame; whole: Rect }>([
    { frame: 'visible', whole: rect(0, 0, 1, 1) },
    { frame: 'media', whole: rect(0.5, 0.5, 0.5, 0.5) },
    { frame: 'mediaUnturned', whole: rect(0.5, 0, 0.5, 0.5) },
  ])('are measured in the frame "$frame"', ({ frame, whole }) => {
    expectRect(framedRect(place, frame, rect(0, 0, 1, 1)), whole);
    expectRect(seenRect(place, frame, whole), rect(0, 0, 1, 1));
  });

  it('come back as they went', () => {
    const area = rect(0.1, 0.2, 0.3, 0.4);
    for (const rotation of [0, 90, 180, 270])
      for (const frame of ['visible', 'media', 'mediaUnturned'] as const) {
        const turned = { ...place, rotation };
        expectRect(fromPoints(turned, frame, toPoints(turned, frame, area)), area);
      }
  });
});
