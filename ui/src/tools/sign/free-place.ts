import type { Size } from '../../bridge/boxes';
import type { OpenDocument, Page } from '../../documents/open-document';
import { fieldsOf } from '../../forms/fields';
import { type Rect, overlaps } from '../../viewer/places';
import { newCanvas } from '../../widgets/element';

/** RGBA, as a canvas gives it. */
interface Pixels {
  data: Uint8ClampedArray;
  width: number;
  height: number;
}

/** In fractions of the page: where people sign, and the margin where they rather do not. */
const margins = [0.08, 0.03];
const step = 0.01;
const gap = 0.01;

/** Scans have specks, and paper that is not of one colour. */
const likePaper = 24;
const specks = 1 / 4000;

function paperOf({ data }: Pixels) {
  const counts = new Map<number, number>();
  for (let at = 0; at < data.length; at += 4) {
    const colour = (data[at]! << 16) | (data[at + 1]! << 8) | data[at + 2]!;
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  const [colour] = [...counts].reduce((most, one) => (one[1] > most[1] ? one : most));
  return [colour >> 16, (colour >> 8) & 255, colour & 255] as const;
}

/** Tells how much of an area is drawn on, of however many areas. */
function inkIn(pixels: Pixels) {
  const { data, width, height } = pixels;
  const paper = paperOf(pixels);
  const isInk = (at: number) => paper.some((part, index) => Math.abs(data[at + index]! - part) > likePaper);
  // At each place, the ink above and to the left of it.
  const row = width + 1;
  const sums = new Uint32Array(row * (height + 1));
  for (let y = 0; y < height; y++) {
    let inRow = 0;
    for (let x = 0; x < width; x++) {
      if (isInk((y * width + x) * 4)) inRow++;
      sums[(y + 1) * row + x + 1] = sums[y * row + x + 1]! + inRow;
    }
  }
  return (area: Rect) => {
    const within = (value: number, length: number) =>
      Math.round(Math.min(Math.max(value, 0), 1) * length);
    const [left, right] = [within(area.x, width), within(area.x + area.width, width)];
    const [top, bottom] = [within(area.y, height), within(area.y + area.height, height)];
    const sum = (x: number, y: number) => sums[y * row + x]!;
    const ink = sum(right, bottom) - sum(left, bottom) - sum(right, top) + sum(left, top);
    return ink / Math.max((right - left) * (bottom - top), 1);
  };
}

/** The lowest one, and of these the one farthest to the right. */
function freePlace(isFree: (area: Rect) => boolean, { width, height }: Size, margin: number) {
  for (let y = 1 - margin - height; y >= margin; y -= step) {
    for (let x = 1 - margin - width; x >= margin; x -= step) {
      const around = { x: x - gap, y: y - gap, width: width + 2 * gap, height: height + 2 * gap };
      if (isFree(around)) return { x, y, width, height };
    }
  }
  return undefined;
}

/** Where nothing stands, for the first of the sizes that has such a place anywhere on the page. */
export function freeArea(pixels: Pixels, sizes: readonly Size[], taken: readonly Rect[]) {
  const ink = inkIn(pixels);
  const isFree = (area: Rect) => ink(area) <= specks && !taken.some((one) => overlaps(one, area));
  for (const size of sizes) {
    for (const margin of margins) {
      const area = freePlace(isFree, size, margin);
      if (area) return area;
    }
  }
  return undefined;
}

/**
 * Where people sign in a field: above the line, and not on the name below it. All of it where that is
 * too low.
 */
export function freePartOf(pixels: Pixels, field: Rect) {
  const ink = inkIn(pixels);
  const count = 24;
  const height = field.height / count;
  const edge = 0.03 * field.width; // it may have a frame
  let [first, most, run] = [0, 0, 0];
  for (let row = 0; row < count; row++) {
    const inside = { x: field.x + edge, y: field.y + row * height, width: field.width - 2 * edge, height };
    run = ink(inside) <= specks ? run + 1 : 0;
    if (run > most) [first, most] = [row + 1 - run, run];
  }
  return most < 0.4 * count ? field : { ...field, y: field.y + first * height, height: most * height };
}

/** In pixels: enough to see each letter. */
const longestSide = 1000;

async function pixelsOf(document: OpenDocument, page: Page): Promise<Pixels | undefined> {
  while (document.contentVersion === undefined) await document.work;
  const version = document.contentVersion;
  const index = document.indexOf(page);
  const picture = new Image();
  const scale = Math.min(longestSide / Math.max(page.width, page.height), 1);
  picture.src = window.orvan.pageImageUrl(document.id, index, scale, version);
  try {
    await picture.decode();
  } catch {
    return undefined; // a page that cannot be drawn can be signed all the same
  }
  const canvas = newCanvas(picture.naturalWidth, picture.naturalHeight);
  const context = canvas.getContext('2d')!;
  context.drawImage(picture, 0, 0);
  return context.getImageData(0, 0, canvas.width, canvas.height);
}

export async function freePartOn(document: OpenDocument, page: Page, field: Rect) {
  const pixels = await pixelsOf(document, page);
  return pixels ? freePartOf(pixels, field) : field;
}

/** Where a box covers nothing of the page, nor a field or a drawing; none where the page is full. */
export async function freeAreaOn(document: OpenDocument, page: Page, sizes: readonly Rect[]) {
  const pixels = await pixelsOf(document, page);
  const fields = fieldsOf(document).onPage(page).map(({ rect }) => rect);
  const drawings = document.drawings.on(page).map(({ box }) => box);
  return pixels ? freeArea(pixels, sizes, [...fields, ...drawings]) : sizes[0];
}
