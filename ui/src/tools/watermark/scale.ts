import type { Size } from '../../bridge/boxes';
import { stampFont } from '../../fonts/stamp-font';
import { partThatFits, pictureWidth, textSize } from './placing';
import { looks, picture, settings, words } from './settings';

/** The chosen one; else the watermark is as large as it can be to stand on all these pages whole. */
export function scaleOn(pages: readonly Size[]) {
  const { chosenScale, degrees } = looks();
  const fitting = (scale: number, page: Size) => {
    const size = fullSize(page);
    return size ? Math.min(scale, partThatFits(page, size, degrees)) : scale;
  };
  return chosenScale ?? pages.reduce(fitting, 1);
}

function fullSize(page: Size): Size | undefined {
  if (settings.value.kind === 'image') {
    const pixels = picture.value?.pixels;
    const width = pictureWidth(page, 1);
    return pixels && { width, height: (width * pixels.height) / pixels.width };
  }
  const text = words.value.trim();
  const box = text ? stampFont.value?.measure(text, textSize(page, 1)) : undefined;
  return box && { width: box.width, height: box.top - box.bottom };
}
