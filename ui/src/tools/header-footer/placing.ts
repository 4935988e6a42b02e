import type { Size } from '../../bridge/boxes';
import { type TextSlot, textSlots } from '../../bridge/stamps';
import type { TextBox } from '../../fonts/stamp-font';
import type { Settings } from './settings';

// What the engine writes for headers and footers, and where.

/** Today as "{date}" shows it. */
export const today = () => new Date().toLocaleDateString('sv');

/** The text of a slot as it reads on one page. */
export function textOn(index: number, pageCount: number, template: string, start: number, date: string) {
  return template
    .replaceAll('{page}', String(index + start))
    .replaceAll('{pages}', String(pageCount))
    .replaceAll('{date}', () => date);
}

export const sizeOf = ({ fontSize }: Pick<Settings, 'fontSize'>) =>
  fontSize > 0 ? Math.min(Math.max(fontSize, 1), 400) : 12;

/** Texts beside each other, above or below the page's own. */
export interface Row {
  /** At the left, in the middle and at the right. */
  widths: number[];
  /** Of their letters, from the line that all of them stand on. */
  bottom: number;
  top: number;
}

/** None of the boxes where there is no text. */
export const rowOf = (boxes: readonly (TextBox | undefined)[]): Row => ({
  widths: boxes.map((box) => box?.width ?? 0),
  bottom: Math.min(0, ...boxes.map((box) => box?.bottom ?? 0)),
  top: Math.max(0, ...boxes.map((box) => box?.top ?? 0)),
});

/**
 * Texts beside each other get smaller together until none runs over the next, nor off the page.
 * `room` is what the margins leave.
 */
export function partThatFits({ widths: [left, middle, right] }: Row, room: number, gap: number) {
  const fit = (width: number, space: number) => (width > space && space > 0 ? space / width : 1);
  if (!middle) return fit(left! + right!, left && right ? room - gap : room);
  return Math.min(
    ...[left!, right!].map((side) => fit(middle + 2 * side, side ? room - 2 * gap : room)),
  );
}

/** Where a text begins, in points from the lower left corner of the page. */
export function placeOf(
  slot: TextSlot,
  { width }: TextBox,
  row: Pick<Row, 'bottom' | 'top'>,
  page: Size,
  marginPts: number,
) {
  const margin = Math.max(marginPts, 0);
  const at = textSlots.indexOf(slot);
  const x = [margin, (page.width - width) / 2, page.width - margin - width][at % 3]!;
  return { x, y: at < 3 ? page.height - margin - row.top : margin - row.bottom };
}
