import type { PageSize } from '../../bridge/documents';
import type { TextBox } from '../../viewer/stamp-font';

// Where the engine puts watermarks, and how large. In points.

const clamp = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most);

export function textSize({ width, height }: PageSize, scale: number) {
  return clamp(clamp(Math.min(width, height) * 0.125, 24, 144) * scale, 4, 400);
}

export function pictureWidth({ width, height }: PageSize, scale: number) {
  return Math.min(Math.max(scale * 0.4 * Math.min(width, height), 8), 2 * Math.max(width, height));
}

/** Sheets that are larger than any printer's show the first of their copies. */
const mostShown = 10_000;

/** The middles of all copies of a text that is repeated over the page. */
export function tiles(page: PageSize, box: TextBox, size: number) {
  const column = Math.max(box.right - box.left + 1.5 * size, size);
  const row = Math.max(box.top - box.bottom + 2.5 * size, size);
  const middles: { x: number; y: number }[] = [];
  for (let y = row / 2; y < page.height; y += row)
    for (let x = column / 2; x < page.width && middles.length < mostShown; x += column)
      middles.push({ x, y });
  return middles;
}
