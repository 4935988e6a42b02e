import { activeDocument } from '../documents/documents';
import { pixelRatio } from '../widgets/pixel-ratio';
import { widthBesidePanels } from '../workspace/places';
import { largestZoomFor, pixelsPerPoint, zoomFor } from './layout';
import { wholeScale } from './page-pictures';
import { pictureLoader } from './viewer-view';

/** In CSS pixels, as widgets.css has it. */
const scrollBar = 14;

/**
 * Loads the picture that the viewer will begin with, so that the window's first frame has it. Asked
 * for by the viewer itself, it would come one frame later, and the first takes long.
 */
export async function loadFirstPicture() {
  const document = activeDocument.peek();
  if (!document) return;
  const { zoom: mode, page: index, fittedTo } = document.place;
  // To what the others fit the page is known only when everything around it is there.
  if (mode === 'width' || mode === 'page') return;
  const pages = document.pages.peek();
  const page = pages[index]!;
  const width = widthBesidePanels() - scrollBar;
  const fitted = pages.find(({ id }) => id === fittedTo) ?? page;
  const zoom = Math.min(zoomFor(mode, fitted, { width, height: 0 }), largestZoomFor(pages));
  const scale = zoom * pixelsPerPoint * pixelRatio.peek();
  const isWhole = wholeScale(page, scale) === scale;
  if (isWhole) await pictureLoader.loadAhead(document, index, scale);
}
