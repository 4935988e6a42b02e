import { newCanvas } from '../widgets/element';

/** Of the paper's brightness: what is darker is ink, what is lighter is paper. */
const darkest = 0.6;
const lightest = 0.85;

/**
 * Leaves the ink of a signature on white paper, so that what lies under the picture can be read.
 * `paper` has the brightness around each pixel, since photographs have shadows. Answers false where
 * there is no ink, or nothing light around it.
 */
export function removePaper(pixels: Uint8ClampedArray, paper: Uint8ClampedArray): boolean {
  let [lightness, ink] = [0, 0];
  for (let at = 0; at < paper.length; at += 4) lightness += Math.min(paper[at]!, paper[at + 1]!, paper[at + 2]!);
  const count = pixels.length / 4;
  if (lightness / count < 110) return false;
  for (let at = 0; at < pixels.length; at += 4) {
    let share = 1;
    for (let colour = at; colour < at + 3; colour++)
      share = Math.min(share, pixels[colour]! / Math.max(paper[colour]!, 1));
    const cover = Math.min(Math.max((lightest - share) / (lightest - darkest), 0), 1);
    // At the edges of a stroke, paper shines through: without it, the ink has its full colour.
    for (let colour = at; cover > 0 && colour < at + 3; colour++)
      pixels[colour] = (pixels[colour]! - (1 - cover) * paper[colour]!) / cover;
    pixels[at + 3] = pixels[at + 3]! * cover;
    ink += cover;
  }
  return ink > 0;
}

function resized(picture: HTMLCanvasElement, width: number, height: number) {
  const result = newCanvas(width, height);
  result.getContext('2d')!.drawImage(picture, 0, 0, width, height);
  return result;
}

/** The picture's brightness without its details; strokes hardly count. */
function paperOf(picture: HTMLCanvasElement) {
  let small = picture;
  // By halves, so that every pixel counts: at once, single ones would stand for their surroundings.
  while (Math.max(small.width, small.height) > 12)
    small = resized(small, Math.ceil(small.width / 2), Math.ceil(small.height / 2));
  const { width, height } = picture;
  return resized(small, width, height).getContext('2d')!.getImageData(0, 0, width, height).data;
}

/** A picture with white paper around the ink comes back without the paper; others as they are. */
export function withoutPaper(picture: HTMLCanvasElement): HTMLCanvasElement {
  const { width, height } = picture;
  const image = picture.getContext('2d')!.getImageData(0, 0, width, height);
  const isSeeThrough = image.data.some((value, at) => at % 4 === 3 && value < 250);
  if (isSeeThrough || !removePaper(image.data, paperOf(picture))) return picture;
  const ink = newCanvas(width, height);
  ink.getContext('2d')!.putImageData(image, 0, 0);
  return ink;
}
