import type { Size } from '../../bridge/boxes';
import { type AppliedHeaderFooter, textSlots } from '../../bridge/stamps';
import type { OpenDocument } from '../../documents/open-document';
import { elementAt } from '../../viewer/places';
import { type StampFont, stampFont } from '../../fonts/stamp-font';
import { type ShownText, shownText, textSheet } from '../../stamps/stamp-preview';
import { textOf } from '../../text/page-texts';
import type { PageView } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { type Row, partThatFits, placeOf, rowOf, sizeOf, textOn, today } from './placing';
import { type Settings, settingsOf } from './settings';

interface TextInRow extends ShownText {
  row: Pick<Row, 'bottom' | 'top'>;
}

/** In points from the lower left corner of the page. */
function textsOn(
  font: StampFont,
  page: Size,
  index: number,
  count: number,
  settings: Settings,
  date: string,
): TextInRow[] {
  const wantedSize = sizeOf(settings);
  const { color, marginPts, startNumber } = settings;
  // With the longest number, so that all pages get the same size and the same line.
  const boxes = textSlots.map((slot) => {
    const text = textOn(count - 1, count, settings[slot], startNumber, date);
    return text ? font.measure(text, wantedSize) : undefined;
  });
  const room = page.width - 2 * Math.max(marginPts, 0);
  const rows = [boxes.slice(0, 3), boxes.slice(3)].map((beside) => {
    const row = rowOf(beside);
    const part = partThatFits(row, room, wantedSize);
    return { size: part * wantedSize, row: { bottom: part * row.bottom, top: part * row.top } };
  });
  return textSlots.flatMap((slot, at) => {
    const { size, row } = rows[at < 3 ? 0 : 1]!;
    const text = textOn(index, count, settings[slot], startNumber, date);
    if (!text) return [];
    const place = placeOf(slot, font.measure(text, size), row, page, marginPts);
    return [{ text, size, row, color, opacity: color.a / 255, ...place }];
  });
}

const textsOnView = (font: StampFont, { page, index, document }: PageView, settings: Settings, date: string) =>
  textsOn(font, page.value, index.value, document.pages.value.length, settings, date);

function areaOf(font: StampFont, { text, size, row, x, y }: TextInRow, { width, height }: Size) {
  const box = font.measure(text, size);
  const around = 1;
  return {
    x: (x - around) / width,
    y: (height - y - row.top - around) / height,
    width: (box.width + 2 * around) / width,
    height: (row.top - row.bottom + 2 * around) / height,
  };
}

/** The first of a few pages on which a new one would lie over other words; none if there is none. */
export async function firstCovered(document: OpenDocument, settings: Settings, indices: readonly number[]) {
  const font = stampFont.peek();
  const pages = document.pages.peek();
  for (const index of font ? indices.slice(0, 5) : []) {
    const page = pages[index]!;
    const words = await textOf(document, page);
    const texts = textsOn(font!, page, index, pages.length, settings, today());
    if (texts.some((text) => words?.within(areaOf(font!, text, page)))) return index;
  }
  return undefined;
}

export function drawHeaderFooter(view: PageView, settings: Settings): Node[] {
  const font = stampFont.value;
  if (!font) return [];
  const texts = textsOnView(font, view, settings, today());
  return [textSheet(view, texts.map((text) => shownText(font, text)))];
}

/** Hides what is on the page already, in the colour of the paper around it, while it is changed. */
export function coverTexts(view: PageView, { spec, appliedDate }: AppliedHeaderFooter): Node[] {
  const font = stampFont.value;
  if (!font || !spec.pages.includes(view.index.value)) return [];
  return textsOnView(font, view, settingsOf(spec), appliedDate).map((text) => {
    const area = areaOf(font, text, view.page.value);
    const cover = elementAt(area, 'stamp-cover');
    cover.style.background = paperColour(view.element, area);
    return cover;
  });
}
