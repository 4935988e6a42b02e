import type { PlacedField } from '../../forms/fields';

const usualSizes = [12, 10, 8, 6];

/** From the accent of a capital to the end of a "g", in sizes. */
const wholeLetters = 1.16;
/** In points, above and below. */
const border = 1;

/**
 * In points, for a new field of one line. Drawn by hand, no two are of one height, and letters that
 * fitted each of them would differ within a row.
 */
export function letterSizeFor({ page, rect }: Pick<PlacedField, 'page' | 'rect'>, all: readonly PlacedField[]) {
  const largest = (rect.height * page.height - 2 * border) / wholeLetters;
  const middle = rect.y + rect.height / 2;
  const isBeside = (one: PlacedField) =>
    one.page.id === page.id && middle > one.rect.y && middle < one.rect.y + one.rect.height;
  const sizes = all.filter(isBeside).map(({ field }) => field.fontSizePt ?? 0);
  const fits = (size: number) => size > 0 && size <= largest;
  // What is too low for all of these has its letters fitted.
  return [...sizes, ...usualSizes].find(fits) ?? 0;
}
