import type { FindColumns, FindMatch, TextQuery } from '../bridge/text';
import type { Page } from '../documents/open-document';
import { type Rect, around } from '../viewer/places';

/** Where a search goes on. */
export interface Start {
  page: number;
  /** A height on that page. */
  y: number;
  /** The place that was looked at, if there was one. */
  match?: FindMatch;
}

/** What a search has found, in reading order; there may be a hundred thousand places. */
export class Results {
  readonly count: number;
  /** Where the rectangles of each match begin. */
  #firstRect: Uint32Array;
  /** From one match up to another, by the look of the page: what has changed since has none. */
  #onPage = new Map<number, [start: number, end: number]>();

  constructor(
    readonly query: TextQuery,
    private found: FindColumns,
    readonly pages: readonly Page[],
  ) {
    this.count = found.page.length;
    this.#firstRect = new Uint32Array(this.count + 1);
    let start = 0;
    for (let index = 0; index < this.count; index++) {
      this.#firstRect[index + 1] = this.#firstRect[index]! + found.lines[index]!;
      if (found.page[index] === found.page[index + 1]) continue;
      this.#onPage.set(pages[found.page[index]!]!.look, [start, index + 1]);
      start = index + 1;
    }
  }

  match(index: number): FindMatch | undefined {
    const { page, blockId, runIndex, charStart, charLen, cut } = this.found;
    if (index < 0 || index >= this.count) return undefined;
    const [, prefix, suffix] = cut.find(([of]) => of === index) ?? [index, '', ''];
    const rects = this.rects(index, index + 1);
    return {
      page: page[index]!,
      blockId: blockId[index]!,
      runIndex: runIndex[index]!,
      charStart: charStart[index]!,
      charLen: charLen[index]!,
      prefix,
      suffix,
      rect: around(rects),
      rects,
    };
  }

  /** The matches on a page: from one number up to another. */
  on(page: Page): readonly [start: number, end: number] {
    return this.#onPage.get(page.look) ?? [0, 0];
  }

  /** Of all matches from one up to another, a rectangle for each line. */
  rects(start: number, end: number): Rect[] {
    const { rects } = this.found;
    const places: Rect[] = [];
    for (let at = this.#firstRect[start]! * 4; at < this.#firstRect[end]! * 4; at += 4)
      places.push({ x: rects[at]!, y: rects[at + 1]!, width: rects[at + 2]!, height: rects[at + 3]! });
    return places;
  }

  /** The first match from there on, or the first of all. */
  from({ page, y, match }: Start): number {
    const { blockId, runIndex, charStart } = this.found;
    const here = this.pages[page];
    const [start, end] = here ? this.on(here) : [0, 0];
    let below: number | undefined;
    for (let index = start; index < end; index++) {
      const isSame =
        blockId[index] === match?.blockId &&
        runIndex[index] === match?.runIndex &&
        charStart[index] === match?.charStart;
      if (isSame) return index;
      // Letters of one line begin at different heights.
      if (this.rects(index, index + 1)[0]!.y >= y - 0.005) below ??= index;
    }
    return below ?? Math.max(this.found.page.findIndex((other) => other > page), 0);
  }
}
