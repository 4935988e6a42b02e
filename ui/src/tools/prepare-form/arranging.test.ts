import { expect, it } from 'vitest';
import { type ArrangementName, arrangements } from './arranging';

type Box = [x: number, y: number, width: number, height: number];
const boxes: Box[] = [
  [50, 10, 20, 10],
  [10, 40, 40, 20],
  [100, 90, 10, 10],
];

it.each<[ArrangementName, Box[]]>([
  ['left', [[10, 10, 20, 10], [10, 40, 40, 20], [10, 90, 10, 10]]],
  ['centre', [[50, 10, 20, 10], [40, 40, 40, 20], [55, 90, 10, 10]]],
  ['right', [[90, 10, 20, 10], [70, 40, 40, 20], [100, 90, 10, 10]]],
  ['middle', [[50, 50, 20, 10], [10, 45, 40, 20], [100, 50, 10, 10]]],
  ['bottom', [[50, 90, 20, 10], [10, 80, 40, 20], [100, 90, 10, 10]]],
  // 100 points wide, 70 of them taken: 15 between each two.
  ['across', [[65, 10, 20, 10], [10, 40, 40, 20], [100, 90, 10, 10]]],
  ['down', [[50, 10, 20, 10], [10, 45, 40, 20], [100, 90, 10, 10]]],
  ['size', [[50, 10, 20, 10], [10, 40, 20, 10], [100, 90, 20, 10]]],
])('arranges by "%s"', (name, expected) => {
  const rects = boxes.map(([x, y, width, height]) => ({ x, y, width, height }));
  const arranged = arrangements[name].arrange(rects).map(({ x, y, width, height }) => [x, y, width, height]);
  expect(arranged).toEqual(expected);
});
