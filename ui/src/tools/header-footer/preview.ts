import { type AppliedHeaderFooter, textSlots } from '../../bridge/stamps';
import { type StampFont, stampFont } from '../../viewer/stamp-font';
import { type ShownText, shownText, textSheet } from '../../stamps/stamp-preview';
import { type PageView, putAt } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { placeOf, sizeOf, textOn, today } from './placing';
import { type Settings, settingsOf } from './settings';

function textsOn(
  font: StampFont,
  { page, index, document }: PageView,
  settings: Settings,
  date: string,
): ShownText[] {
  const size = sizeOf(settings);
  const { color, marginPts, startNumber } = settings;
  return textSlots.flatMap((slot) => {
    const count = document.pages.value.length;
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
