import type { Page } from '../documents/open-document';

/** In points. */
const shortest = 1;
const piece = 3;

/**
 * The pointer tells few places of a quick stroke, and trembles in a slow one. Answers x, y, x, y... of
 * a curve through them, in pieces that are short enough to look round.
 */
export function smooth(points: readonly number[], { width, height }: Pick<Page, 'width' | 'height'>) {
  const places: [x: number, y: number][] = [];
  for (let at = 0; at < points.length; at += 2) {
    const place: [number, number] = [points[at]! * width, points[at + 1]! * height];
    const isLast = at + 2 >= points.length;
    const former = places.at(-1);
    if (!former || isLast || distance(former, place) >= shortest) places.push(place);
  }
  const curve = places.slice(0, 1);
  for (let at = 1; at < places.length; at++) {
    const from = places[at - 1]!;
    const to = places[at]!;
    const before = places[at - 2] ?? from;
    const after = places[at + 1] ?? to;
    const steps = Math.max(Math.ceil(distance(from, to) / piece), 1);
    for (let step = 1; step <= steps; step++) {
      const along = (axis: 0 | 1) =>
        between(before[axis], from[axis], to[axis], after[axis], step / steps);
      curve.push([along(0), along(1)]);
    }
  }
  const within = (value: number) => Math.min(Math.max(value, 0), 1);
  return curve.flatMap(([x, y]) => [within(x / width), within(y / height)]);
}

const distance = (a: readonly [number, number], b: readonly [number, number]) =>
  Math.hypot(a[0] - b[0], a[1] - b[1]);

/** From `b` to `c`, in the direction that `a` and `d` give it there. */
function between(a: number, b: number, c: number, d: number, t: number) {
  const start = (c - a) / 2;
  const end = (d - b) / 2;
  return (
    (2 * t ** 3 - 3 * t ** 2 + 1) * b +
    (t ** 3 - 2 * t ** 2 + t) * start +
    (-2 * t ** 3 + 3 * t ** 2) * c +
    (t ** 3 - t ** 2) * end
  );
}
