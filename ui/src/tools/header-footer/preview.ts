import { type AppliedHeaderFooter, textSlots } from '../../bridge/stamps';
import { type StampFont, stampFont } from '../../viewer/stamp-font';
import { type ShownText, shownText, textSheet } from '../../stamps/stamp-preview';
import { type PageView, putAt } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { type Row, partThatFits, placeOf, rowOf, sizeOf, textOn, today } from './placing';
import { type Settings, settingsOf } from './settings';

interface TextInRow extends ShownText {
  row: Pick<Row, 'bottom' | 'top'>;
}

function textsOn(
  font: StampFont,
  { page, index, document }: PageView,
  settings: Settings,
  date: string,
): TextInRow[] {
  const wantedSize = sizeOf(settings);
  const { color, marginPts, startNumber } = settings;
  const count = document.pages.value.length;
  // With the longest number, so that all pages get the same size and the same line.
  const boxes = textSlots.map((slot) => {
    const text = textOn(count - 1, count, settings[slot], startNumber, date);
    return text ? font.measure(text, wantedSize) : undefined;
  });
  const room = page.value.width - 2 * Math.max(marginPts, 0);
  const rows = [boxes.slice(0, 3), boxes.slice(3)].map((beside) => {
    const row = rowOf(beside);
    const part = partThatFits(row, room, wantedSize);
    return { size: part * wantedSize, row: { bottom: part * row.bottom, top: part * row.top } };
  });
  return textSlots.flatMap((slot, at) => {
    const { size, row } = rows[at < 3 ? 0 : 1]!;
    const text = textOn(index.value, count, settings[slot], startNumber, date);
    if (!text) return [];
    const place = placeOf(slot, font.measure(text, size), row, page.value, marginPts);
    return [{ text, size, row, color, opacity: color.a / 255, ...place }];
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
  return textsOn(font, view, settingsOf(spec), appliedDate).map(({ text, size, row, x, y }) => {
    const box = font.measure(text, size);
    const around = 1;
    const area = {
      x: (x + box.left - around) / width,
      y: (height - y - row.top - around) / height,
      width: (box.right - box.left + 2 * around) / width,
      height: (row.top - row.bottom + 2 * around) / height,
    };
    const cover = window.document.createElement('div');
    cover.className = 'stamp-cover';
    cover.style.background = paperColour(view.element, area);
    putAt(cover, area);
    return cover;
  });
}
