import { newCanvas, newElement } from '../widgets/element';
import { text } from './texts';

/** A picture from a file of the user's, as it is seen. */
export interface PictureFile {
  name: string;
  pixels: HTMLCanvasElement;
  /** The same as a file. */
  base64: string;
}

/** Sharp in print on half a page; a photo's full size would weigh the document down. */
const longestSide = 2000;

/** Fails when it is no picture that can be read. */
async function readPicture(file: File): Promise<PictureFile> {
  let bitmap: ImageBitmap;
  try {
    bitmap = await createImageBitmap(file);
  } catch {
    throw text().noPicture(file.name);
  }
  const scale = Math.min(1, longestSide / Math.max(bitmap.width, bitmap.height));
  const lengthOf = (side: number) => Math.max(Math.round(side * scale), 1);
  const pixels = newCanvas(lengthOf(bitmap.width), lengthOf(bitmap.height));
  const context = pixels.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(bitmap, 0, 0, pixels.width, pixels.height);
  bitmap.close();
  // As a PNG a photo takes several times the room.
  const type = file.type === 'image/jpeg' ? 'image/jpeg' : 'image/png';
  const base64 = pixels.toDataURL(type, 0.92).split(',')[1]!;
  return { name: file.name, pixels, base64 };
}

/** Answers nothing when none was chosen. */
export function choosePicture() {
  const accept = 'image/png,image/jpeg,image/webp,image/bmp';
  const input = newElement('input', { type: 'file', accept, hidden: true });
  input.dataset.testid = 'picture-file';
  // The web view forgets one that stands nowhere.
  document.body.append(input);
  const choosing = new Promise<PictureFile | undefined>((resolve, reject) => {
    input.addEventListener('cancel', () => resolve(undefined));
    input.addEventListener('change', () => {
      const file = input.files?.[0];
      if (!file) return resolve(undefined);
      readPicture(file).then(resolve, reject);
    });
    input.click();
  });
  return choosing.finally(() => input.remove());
}
