import type { CropRect } from '../../bridge/pages';

/** The edges that a handle moves: -1 is left or top, 1 is right or bottom, 0 is neither. */
export interface Handle {
  x: -1 | 0 | 1;
  y: -1 | 0 | 1;
}

export const handles: Handle[] = ([-1, 0, 1] as const)
  .flatMap((y) => ([-1, 0, 1] as const).map((x) => ({ x, y })))
  .filter(({ x, y }) => x !== 0 || y !== 0);

const smallest = 0.02;

function clamp(value: number, least: number, most: number) {
  return Math.min(Math.max(value, least), most);
}

/** Moves edges of the area by a fraction of the page, or all of it when there is no handle. */
export function dragArea(area: CropRect, handle: Handle | undefined, dx: number, dy: number): CropRect {
  const { x, y, width, height } = area;
  if (!handle)
    return { ...area, x: clamp(x + dx, 0, 1 - width), y: clamp(y + dy, 0, 1 - height) };
  const [left, right] = dragEdges(x, x + width, handle.x, dx);
  const [top, bottom] = dragEdges(y, y + height, handle.y, dy);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

/** The area between two corners, in any order. */
export function areaBetween(x1: number, y1: number, x2: number, y2: number): CropRect {
  const [left, right] = edgesBetween(x1, x2);
  const [top, bottom] = edgesBetween(y1, y2);
  return { x: left, y: top, width: right - left, height: bottom - top };
}

function edgesBetween(a: number, b: number): [number, number] {
  const start = clamp(Math.min(a, b), 0, 1 - smallest);
  return [start, clamp(Math.max(a, b), start + smallest, 1)];
}

function dragEdges(start: number, end: number, edge: -1 | 0 | 1, by: number): [number, number] {
  if (edge < 0) return [clamp(start + by, 0, end - smallest), end];
  if (edge > 0) return [start, clamp(end + by, start + smallest, 1)];
  return [start, end];
}
