import { shownText, textSheet } from '../../stamps/stamp-preview';
import { putAt } from '../../viewer/places';
import { stampFont } from '../../fonts/stamp-font';
import type { PageView } from '../../viewer/layers';
import { newCanvas } from '../../widgets/element';
import { pictureWidth, textSize, tiles } from './placing';
import { looks, picture, settings, words } from './settings';

/** What the watermark will look like on this page. */
export function drawWatermark(view: PageView, scale: number): Node[] {
  return settings.value.kind === 'text' ? drawText(view, scale) : drawPicture(view, scale);
}

function drawText(view: PageView, scale: number) {
  const { color, isTiled } = settings.value;
  const { opacity, degrees } = looks();
  const text = words.value.trim();
  const font = stampFont.value;
  if (!text || !font) return [];
  const page = view.page.value;
  const size = textSize(page, scale);
  const box = font.measure(text, size);
  const middle = { x: box.width / 2, y: (box.bottom + box.top) / 2 };
  const centres = isTiled ? tiles(page, box, size) : [{ x: page.width / 2, y: page.height / 2 }];
  const copies = centres.map((centre) =>
    shownText(font, {
      text,
      size,
      color,
      opacity,
      x: centre.x - middle.x,
      y: centre.y - middle.y,
      turn: { degrees, ...middle },
    }),
  );
  return [textSheet(view, copies)];
}

function drawPicture(view: PageView, scale: number) {
  const { opacity, degrees } = looks();
  const pixels = picture.value?.pixels;
  if (!pixels) return [];
  const page = view.page.value;
  const width = pictureWidth(page, scale);
  const height = (width * pixels.height) / pixels.width;
  const copy = newCanvas(pixels.width, pixels.height);
  copy.className = 'stamp-picture';
  copy.getContext('2d')!.drawImage(pixels, 0, 0);
  copy.style.opacity = String(opacity);
  copy.style.transform = `rotate(${-degrees}deg)`;
  putAt(copy, {
    x: (page.width - width) / 2 / page.width,
    y: (page.height - height) / 2 / page.height,
    width: width / page.width,
    height: height / page.height,
  });
  return [copy];
}
