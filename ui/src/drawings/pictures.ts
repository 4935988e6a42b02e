import { activeDocument } from '../documents/documents';
import { type PictureFile, choosePicture } from '../files/picture-file';
import { areaAround } from '../viewer/area';
import type { PagePoint } from '../viewer/places';
import { currentViewer } from '../viewer/viewer-view';
import { keepDrawings } from './drafts';
import { drawingSelection } from './drawing-selection';
import { type DrawingKind, newDrawing } from './drawings';
import { lookOf } from './looks';

/** In points; a photo must not cover the page. */
const widest = { image: 240, signature: 140 };

/** In the middle of what is seen, to be moved from there. */
export async function placePicture() {
  const picture = await choosePicture();
  const middle = currentViewer.peek()?.middle;
  if (picture && middle) place('image', picture, middle);
}

export function place(
  kind: DrawingKind & ('image' | 'signature'),
  picture: PictureFile,
  middle: PagePoint,
) {
  const { page } = middle;
  const pixels = { width: picture.pixels.width, height: picture.pixels.height };
  const scale = Math.min(
    widest[kind] / pixels.width,
    (page.width * 0.8) / pixels.width,
    (page.height * 0.8) / pixels.height,
  );
  const box = areaAround(middle, { width: pixels.width * scale, height: pixels.height * scale });
  const shown = { base64: picture.base64, ...pixels };
  const drawing = newDrawing({ page: page.id, kind, ...lookOf(kind), box, picture: shown });
  void keepDrawings(activeDocument.peek()!, [drawing]);
  drawingSelection.select([drawing.id]);
  currentViewer.peek()!.focus();
}
