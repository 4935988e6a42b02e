import { type AppliedHeaderFooter, textSlots } from '../../bridge/stamps';
import { type StampFont, stampFont } from '../../viewer/stamp-font';
import { type ShownText, shownText, textSheet } from '../../stamps/stamp-preview';
import { type PageView, putAt } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { partThatFits, placeOf, sizeOf, textOn, today } from './placing';
import { type Settings, settingsOf } from './settings';

function textsOn(
  font: StampFont,
  { page, index, document }: PageView,
  settings: Settings,
  date: string,
): ShownText[] {
  const wantedSize = sizeOf(settings);
  const { color, marginPts, startNumber } = settings;
  const count = document.pages.value.length;
  // With the longest number, so that all pages get the same size.
  const widths = textSlots.map((slot) => {
    const text = textOn(count - 1, count, settings[slot], startNumber, date);
    const box = font.measure(text, wantedSize);
    return text ? box.right - box.left : 0;
  });
  const room = page.value.width - 2 * Math.max(marginPts, 0);
  const sizes = [widths.slice(0, 3), widths.slice(3)].map(
    (row) => wantedSize * partThatFits(row, room, wantedSize),
  );
  return textSlots.flatMap((slot, at) => {
    const size = sizes[at < 3 ? 0 : 1]!;
    const text = textOn(index.value, count, settings[slot], startNumber, date);
    if (!text) return [];
    const place = placeOf(slot, font.measure(text, size), page.value, marginPts);
    return [{ text, size, color, opacity: color.a / 255, ...place }];
  });
}

export function drawHeaderFooter(view: PageView, settings: Settings): Node[] {
  const font = stampFont.value;
  if (!font) return [];
  const texts = textsOn(font, view, settings, today());
  return [textSheet(view, texts.map((text) => shownText(font, text)))];
}

/** Hides what is on the page already, in the colour of the paper around it, while it is changed. */
export function coverTexts(view: PageView, { spec, appliedDate }: AppliedHeaderFooter): Node[] {
  const font = stampFont.value;
  if (!font || !spec.pages.includes(view.index.value)) return [];
  const { width, height } = view.page.value;
  return textsOn(font, view, settingsOf(spec), appliedDate).map(({ text, size, x, y }) => {
    const box = font.measure(text, size);
    const around = 1;
    const area = {
      x: (x + box.left - around) / width,
      y: (height - y - box.top - around) / height,
      width: (box.right - box.left + 2 * around) / width,
      height: (box.top - box.bottom + 2 * around) / height,
    };
    const cover = window.document.createElement('div');
    cover.className = 'stamp-cover';
    cover.style.background = paperColour(view.element, area);
    putAt(cover, area);
    return cover;
  });
}
