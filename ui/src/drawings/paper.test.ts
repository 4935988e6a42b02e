import { expect, test } from 'vitest';
import type { PagePlace, PointBox } from '../bridge/boxes';
import { toPoints } from '../viewer/places';
import { type Drawing, newDrawing, pointsOnPage } from './drawings';
import { staysOnPaper } from './paper';

const place = (visible: PointBox, rotation: number): PagePlace => ({
  media: [0, 0, 400, 600],
  visible,
  rotation,
});
const before = place([0, 0, 400, 600], 0);
const box = { x: 0.1, y: 0.2, width: 0.5, height: 0.1 };
const drawing = (more: Partial<Drawing>) =>
  newDrawing({
    page: 1,
    kind: 'rectangle',
    box,
    color: { r: 0, g: 0, b: 0 },
    opacity: 1,
    strokeWidth: 1,
    ...more,
  });

const rounded = (values: readonly number[]) => values.map((value) => Math.round(value * 1000) / 1000);

test.each([
  ['turned', place([0, 0, 400, 600], 90)],
  ['upside down', place([0, 0, 400, 600], 180)],
  ['cropped', place([100, 50, 300, 500], 0)],
  ['turned and cropped', place([100, 50, 300, 500], 270)],
])('drawings stay on a page that is %s', (_name, after) => {
  const rectangle = staysOnPaper(drawing({}), before, after);
  expect(rounded(toPoints(after, 'visible', rectangle.box))).toEqual([40, 420, 240, 480]);

  const line = drawing({ kind: 'line', points: [0, 0, 1, 1] });
  const points = pointsOnPage(staysOnPaper(line, before, after));
  const end = { x: points[2]!, y: points[3]!, width: 0, height: 0 };
  expect(rounded(toPoints(after, 'visible', end))).toEqual([240, 420, 240, 420]);

  const text = staysOnPaper(drawing({ kind: 'text', text: 'a' }), before, after);
  expect(text.rotation).toBe((360 - after.rotation) % 360);
  const back = staysOnPaper(text, after, before);
  expect(back.rotation).toBe(0);
  expect(rounded(Object.values(back.box))).toEqual(Object.values(box));
});
