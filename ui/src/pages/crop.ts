import type { CropRect, PageCrop } from '../bridge/pages';

export const wholePage: CropRect = { x: 0, y: 0, width: 1, height: 1 };

/**
 * The part of a page's visible box that shows as `area`, which is measured on the page as
 * displayed. Boxes are measured on the page before it is turned, from the bottom left.
 */
export function cropWithin({ rectPts, rotation }: PageCrop, area: CropRect): PageCrop['rectPts'] {
  const [left, bottom, right, top] = rectPts;
  const width = right - left;
  const height = top - bottom;
  const { x, y, width: w, height: h } = turnBack(area, rotation);
  return [
    left + x * width,
    top - (y + h) * height,
    left + (x + w) * width,
    top - y * height,
  ];
}

/** The area as it lies on the page before that was turned clockwise. */
function turnBack({ x, y, width, height }: CropRect, rotation: number): CropRect {
  switch (rotation) {
    case 90:
      return { x: y, y: 1 - x - width, width: height, height: width };
    case 180:
      return { x: 1 - x - width, y: 1 - y - height, width, height };
    case 270:
      return { x: 1 - y - height, y: x, width: height, height: width };
    default:
      return { x, y, width, height };
  }
}
