import type { Size } from '../bridge/boxes';
import type { PagePoint, Rect } from './places';

/** The edges that a handle moves: -1 is left or top, 1 is right or bottom, 0 is neither. */
export interface Handle {
  x: -1 | 0 | 1;
  y: -1 | 0 | 1;
}

export const handles: Handle[] = ([-1, 0, 1] as const)
  .flatMap((y) => ([-1, 0, 1] as const).map((x) => ({ x, y })))
  .filter(({ x, y }) => x !== 0 || y !== 0);

export function clamp(value: number, least: number, most: number) {
  return Math.min(Math.max(value, least), Math.max(least, most));
}

/** Moves the area by fractions of the page, within the page. */
export function moveArea(area: Rect, dx: number, dy: number): Rect {
  return {
    ...area,
    x: clamp(area.x + dx, 0, 1 - area.width),
    y: clamp(area.y + dy, 0, 1 - area.height),
  };
}

/** So large in points, with its upper left corner at that point or as near as the page has room. */
export function areaAt({ page, x, y }: PagePoint, size: Size): Rect {
  const width = Math.min(size.width / page.width, 1);
  const height = Math.min(size.height / page.height, 1);
  return moveArea({ x: 0, y: 0, width, height }, x, y);
}

/** The same with its middle there. */
export function areaAround({ page, x, y }: PagePoint, size: Size): Rect {
  const corner = { x: x - size.width / page.width / 2, y: y - size.height / page.height / 2 };
  return areaAt({ page, ...corner }, size);
}

/** Moves the edges that belong to the handle; they stop at those of the page. `least` is in fractions of it. */
export function resizeArea(area: Rect, handle: Handle, dx: number, dy: number, least: Size) {
  const [left, right] = dragEdges(area.x, area.width, handle.x, dx, least.width);
  const [top, bottom] = dragEdges(area.y, area.height, handle.y, dy, least.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The same at a corner, but the area keeps its shape. */
export function scaleArea(area: Rect, handle: Handle, dx: number, dy: number, least: Size) {
  const { x, y, width, height } = area;
  const room = {
    x: handle.x < 0 ? x + width : 1 - x,
    y: handle.y < 0 ? y + height : 1 - y,
  };
  const factor = clamp(
    Math.max(1 + (handle.x * dx) / width, 1 + (handle.y * dy) / height),
    Math.max(least.width / width, least.height / height),
    Math.min(room.x / width, room.y / height),
  );
  return {
    x: handle.x < 0 ? x + width * (1 - factor) : x,
    y: handle.y < 0 ? y + height * (1 - factor) : y,
    width: width * factor,
    height: height * factor,
  };
}

/**
 * Resizes an area that is shown turned about its middle: what lies opposite the handle stays in place.
 * `dx` and `dy` are how far the pointer has gone on the page as shown.
 */
export function resizeTurned(
  area: Rect,
  /** Clockwise. */
  degrees: number,
  page: { width: number; height: number },
  [dx, dy]: readonly [number, number],
  resize: (dx: number, dy: number) => Rect,
): Rect {
  const [right, down] = turnVector(dx * page.width, dy * page.height, -degrees);
  const resized = resize(right / page.width, down / page.height);
  const moved = [
    (resized.x + resized.width / 2 - area.x - area.width / 2) * page.width,
    (resized.y + resized.height / 2 - area.y - area.height / 2) * page.height,
  ] as const;
  const [seenRight, seenDown] = turnVector(...moved, degrees);
  return {
    ...resized,
    x: resized.x + (seenRight - moved[0]) / page.width,
    y: resized.y + (seenDown - moved[1]) / page.height,
  };
}

/** Clockwise, where y grows downwards. */
function turnVector(x: number, y: number, degrees: number) {
  const angle = (degrees * Math.PI) / 180;
  const [sin, cos] = [Math.sin(angle), Math.cos(angle)];
  return [x * cos - y * sin, x * sin + y * cos] as const;
}

/** The area between two corners in any order, within the page. */
export function areaBetween(
  a: { x: number; y: number },
  b: { x: number; y: number },
  least: Size = { width: 0, height: 0 },
): Rect {
  const [left, right] = edgesBetween(a.x, b.x, least.width);
  const [top, bottom] = edgesBetween(a.y, b.y, least.height);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

function edgesBetween(a: number, b: number, least: number): [number, number] {
  const start = clamp(Math.min(a, b), 0, 1 - least);
  return [start, clamp(Math.max(a, b), start + least, 1)];
}

function dragEdges(start: number, length: number, edge: -1 | 0 | 1, by: number, least: number) {
  const end = start + length;
  if (edge < 0) return [clamp(start + by, 0, end - least), end] as const;
  if (edge > 0) return [start, clamp(end + by, start + least, 1)] as const;
  return [start, end] as const;
}
