/** A page as the user knows it: it keeps its `id` when it moves, and gets a new `look` when changed. */
export interface Page {
  readonly id: number;
  readonly look: number;
  /** In points, as displayed. */
  readonly width: number;
  readonly height: number;
}

let lastNumber = 0;

/** For states of documents, pages and looks: none comes twice. */
export const nextNumber = () => ++lastNumber;

/** A former page of the window has given these. */
export function numberAbove(given: Iterable<number>) {
  for (const number of given) lastNumber = Math.max(lastNumber, number);
}

export function newPage(size: { width: number; height: number }): Page {
  return { id: nextNumber(), look: nextNumber(), width: size.width, height: size.height };
}

/** The same page with another look. */
export function changedPage(page: Page): Page {
  return { ...page, look: nextNumber() };
}

/** The same pages, of which those at these places have another look. */
export function changedAt(pages: readonly Page[], indices: Iterable<number>) {
  const changed = new Set(indices);
  return pages.map((page, index) => (changed.has(index) ? changedPage(page) : page));
}

/** Where pages stand that were not there before, or not with this look. */
export function newLooks(before: readonly Page[], after: readonly Page[]): number[] {
  const known = new Set(before.map((page) => page.look));
  return after.flatMap((page, index) => (known.has(page.look) ? [] : [index]));
}
