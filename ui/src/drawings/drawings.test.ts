import { expect, test } from 'vitest';
import {
  type Drawing,
  Drawings,
  asInputs,
  boxedLines,
  boxedPoints,
  movedTo,
  newDrawing,
  put,
  without,
} from './drawings';

const rectangle = (more: Partial<Drawing> = {}) =>
  newDrawing({
    page: 7,
    kind: 'rectangle',
    box: { x: 0.2, y: 0.4, width: 0.5, height: 0.1 },
    color: { r: 255, g: 0, b: 0 },
    opacity: 1,
    strokeWidth: 2,
    ...more,
  });

test('a change shows while it waits, and what leads back puts each drawing in its place', () => {
  const drawings = new Drawings();
  const [below, above] = [rectangle(), rectangle()];
  drawings.take(put(below, above));
  const change = [...without([below.id]), ...put({ ...above, opacity: 0.5 })];
  drawings.announce(change);
  expect(drawings.on({ id: 7 })).toEqual([{ ...above, opacity: 0.5 }]);
  expect(drawings.recorded).toEqual([below, above]);
  const back = drawings.take(change);
  expect(drawings.isWaiting.value).toBe(false);
  drawings.take(back);
  expect(drawings.all.value).toEqual([below, above]);
});

test('commands get places on pages as they stand now', () => {
  const points = [0.2, 0.8, 0.6, 0.8, 0.4, 0.8];
  const pen = rectangle({ kind: 'ink', ...boxedPoints(points) });
  const lines = boxedLines([
    { x: 0.45, y: 0.4, width: 0.25, height: 0.05 },
    { x: 0.2, y: 0.45, width: 0.5, height: 0.05 },
  ]);
  const inputs = asInputs(
    [pen, rectangle({ kind: 'highlight', ...lines }), rectangle({ page: 9 })],
    [{ id: 3 }, { id: 7 }],
  );
  expect(inputs.map(({ kind, page }) => [kind, page])).toEqual([
    ['ink', 1],
    ['highlight', 1],
  ]);
  inputs[0]!.points!.forEach((value, index) => expect(value).toBeCloseTo(points[index]!));
  const corners = [0.45, 0.4, 0.7, 0.45, 0.2, 0.45, 0.7, 0.5];
  inputs[1]!.points!.forEach((value, index) => expect(value).toBeCloseTo(corners[index]!));
});

test('highlightings take the lines of their words, and others go as they are', () => {
  const lines = [
    { x: 0.6, y: 0.4, width: 0.1, height: 0.05 },
    { x: 0.2, y: 0.5, width: 0.3, height: 0.05 },
  ];
  const moved = movedTo(rectangle({ kind: 'highlight' }), lines);
  asInputs([moved], [{ id: 7 }])[0]!.points!.forEach((value, index) =>
    expect(value).toBeCloseTo([0.6, 0.4, 0.7, 0.45, 0.2, 0.5, 0.5, 0.55][index]!),
  );
  const pen = rectangle({ kind: 'ink', ...boxedPoints([0.2, 0.4, 0.7, 0.4]) });
  const below = movedTo(pen, [{ ...pen.box, y: 0.6 }]);
  expect(below).toEqual({ ...pen, box: { ...pen.box, y: 0.6 } });
  expect(movedTo(below, [below.box])).toBe(below);
});
