import type { FindMatch, TextQuery } from '../bridge/text';
import type { Page } from '../documents/open-document';

/** Where a search goes on. */
export interface Start {
  page: number;
  /** A height on that page. */
  y: number;
  /** The place that was looked at, if there was one. */
  match?: FindMatch;
}

const isSamePlace = (a: FindMatch, b: FindMatch) =>
  a.page === b.page &&
  a.blockId === b.blockId &&
  a.runIndex === b.runIndex &&
  a.charStart === b.charStart;

/** What a search has found, in reading order; there may be tens of thousands of places. */
export class Results {
  /** By the look of the page: what has changed since has no places. */
  #onPage = new Map<number, number[]>();

  constructor(
    readonly query: TextQuery,
    readonly matches: readonly FindMatch[],
    readonly pages: readonly Page[],
  ) {
    for (const [index, { page }] of matches.entries()) {
      const look = pages[page]?.look;
      if (look === undefined) continue;
      const others = this.#onPage.get(look);
      if (others) others.push(index);
      else this.#onPage.set(look, [index]);
    }
  }

  /** The numbers of the matches on a page. */
  on(page: Page): readonly number[] {
    return this.#onPage.get(page.look) ?? [];
  }

  /** The first match from there on, or the first of all. */
  from({ page, y, match }: Start): number {
    const here = this.#onPage.get(this.pages[page]?.look ?? -1) ?? [];
    const same = match && here.find((index) => isSamePlace(this.matches[index]!, match));
    // Letters of one line begin at different heights.
    const below = here.find((index) => this.matches[index]!.rect.y >= y - 0.005);
    const later = this.matches.findIndex((other) => other.page > page);
    return same ?? below ?? Math.max(later, 0);
  }
}
