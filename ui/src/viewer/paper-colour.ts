import type { Rect } from './places';

const samples = 48;

/** The colour on which most of a part of the page lies: white where that cannot be told. */
export function paperColour(onPage: HTMLElement, { x, y, width, height }: Rect) {
  const picture = onPage.closest('.page')?.querySelector<HTMLImageElement>('.page-picture > img');
  if (!picture?.complete || !picture.naturalWidth) return '#fff';
  const canvas = document.createElement('canvas');
  canvas.width = canvas.height = samples;
  const context = canvas.getContext('2d')!;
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
    const colour = `rgb(${data[at]} ${data[at + 1]} ${data[at + 2]})`;
    counts.set(colour, (counts.get(colour) ?? 0) + 1);
  }
  return [...counts].reduce((most, one) => (one[1] > most[1] ? one : most))[0];
}
