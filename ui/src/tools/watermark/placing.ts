import type { Size } from '../../bridge/boxes';
import type { TextBox } from '../../fonts/stamp-font';
import { clamp } from '../../viewer/area';

// Where the engine puts watermarks, and how large. In points.

export function textSize({ width, height }: Size, scale: number) {
  return clamp(clamp(Math.min(width, height) * 0.125, 24, 144) * scale, 4, 400);
}

export function pictureWidth({ width, height }: Size, scale: number) {
  return Math.min(Math.max(scale * 0.4 * Math.min(width, height), 8), 2 * Math.max(width, height));
}

/** How much of its size a watermark can keep to stand on the page whole, turned about its middle. */
export function partThatFits(page: Size, mark: Size, degrees: number) {
  const turn = (degrees * Math.PI) / 180;
  const [along, across] = [Math.abs(Math.cos(turn)), Math.abs(Math.sin(turn))];
  const width = mark.width * along + mark.height * across;
  const height = mark.width * across + mark.height * along;
  const reach = 0.95; // printers leave an edge
  return Math.min(1, (reach * page.width) / width, (reach * page.height) / height);
}

/** Sheets that are larger than any printer's show the first of their copies. */
const mostShown = 10_000;

/** The middles of all copies of a text that is repeated over the page. */
export function tiles(page: Size, box: TextBox, size: number) {
  const column = Math.max(box.width + 1.5 * size, size);
  const row = Math.max(box.top - box.bottom + 2.5 * size, size);
  const middles: { x: number; y: number }[] = [];
  for (let y = row / 2; y < page.height; y += row)
    for (let x = column / 2; x < page.width && middles.length < mostShown; x += column)
      middles.push({ x, y });
  return middles;
}
