import type { Color } from '../bridge/drawings';
import { newCanvas } from '../widgets/element';
import type { Rect } from './places';

const samples = 48;
const white = 'rgb(255 255 255)';

/**
 * The colour on which most of a part of the page lies: white where that cannot be told. Letters that are
 * to be read on it are told from it, also where black bars take up most of the room.
 */
export function paperColour(onPage: HTMLElement, { x, y, width, height }: Rect, letters?: Color) {
  const picture = onPage.closest('.page')?.querySelector<HTMLImageElement>('.page-picture > img');
  if (!picture?.complete || !picture.naturalWidth) return white;
  const context = newCanvas(samples, samples).getContext('2d')!;
  const { naturalWidth, naturalHeight } = picture;
  context.imageSmoothingEnabled = false;
  context.drawImage(
    picture,
    x * naturalWidth,
    y * naturalHeight,
    width * naturalWidth,
    height * naturalHeight,
    0,
    0,
    samples,
    samples,
  );
  const { data } = context.getImageData(0, 0, samples, samples);
  const counts = new Map<string, number>();
  for (let at = 0; at < data.length; at += 4) {
    const [r, g, b] = [data[at]!, data[at + 1]!, data[at + 2]!];
    if (letters && isAlike({ r, g, b }, letters)) continue;
    const colour = `rgb(${r} ${g} ${b})`;
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  const isLight = letters && isAlike(letters, { r: 255, g: 255, b: 255 });
  return [...counts].reduce((most, one) => (one[1] > most[1] ? one : most), [isLight ? 'rgb(0 0 0)' : white, 0])[0];
}

function isAlike(one: Color, other: Color) {
  return Math.abs(one.r - other.r) + Math.abs(one.g - other.g) + Math.abs(one.b - other.b) < 48;
}
