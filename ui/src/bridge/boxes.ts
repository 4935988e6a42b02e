import { documentCommand } from './command';

export interface Size {
  width: number;
  height: number;
}

/** A rectangle in fractions of a page's box, from its top left corner; y grows downwards. */
export interface Rect extends Size {
  x: number;
  y: number;
}

/** As good as the same: places come back with fewer digits. */
export const isNear = (a: Rect, b: Rect) =>
  (['x', 'y', 'width', 'height'] as const).every((side) => Math.abs(a[side] - b[side]) < 1e-4);

/** Left, bottom, right and top in points of the page before it is turned. */
export type PointBox = readonly [left: number, bottom: number, right: number, top: number];

/** Where a page lies in its own coordinates. */
export interface PagePlace {
  media: PointBox;
  /** The part of it that is displayed. */
  visible: PointBox;
  /** How far the page is turned clockwise for display: 0, 90, 180 or 270. */
  rotation: number;
}

export const pagePlaces = documentCommand<PagePlace[]>('page_places');
