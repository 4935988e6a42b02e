import type { Page } from '../documents/open-document';
import type { PageLayout } from './layout';
import { PageTile } from './page-tile';
import { hasScreenReader } from './screen-reader';

/** Pages before and behind those near the screen that screen readers find. */
const mostForReaders = 100;

interface Events {
  came(tile: PageTile): void;
  leaves(tile: PageTile): void;
}

/** Of all pages, only those near the screen have a place in the window. */
export class PageTiles {
  /** By the ids of their pages. */
  #all: ReadonlyMap<number, PageTile> = new Map<number, PageTile>();
  #first = 0;
  #last = 0;

  constructor(
    private surface: HTMLElement,
    private events: Events,
  ) {}

  get all() {
    return this.#all;
  }

  /** The others are there for screen readers, or because somebody types in them, and have no pictures. */
  isNear(index: number) {
    return index >= this.#first && index <= this.#last;
  }

  /** The view begins at `top` and is so high. */
  show(pages: readonly Page[], layout: PageLayout, top: number, height: number) {
    this.#first = layout.pageAt(top - height);
    this.#last = layout.pageAt(top + 2 * height);
    const around = hasScreenReader.peek() ? mostForReaders : 0;
    const end = Math.min(this.#last + around + 1, pages.length);
    const indices = new Set<number>();
    for (let index = Math.max(this.#first - around, 0); index < end; index++) indices.add(index);
    const focused = this.#focusedPage(pages);
    if (focused >= 0) indices.add(focused);
    this.#place([...indices].sort((a, b) => a - b), pages, layout);
  }

  /** A page in which somebody types stays, wherever the view goes. */
  #focusedPage(pages: readonly Page[]) {
    const { activeElement } = document;
    if (!activeElement || !this.surface.contains(activeElement)) return -1;
    for (const [id, tile] of this.#all)
      if (tile.contains(activeElement)) return pages.findIndex((page) => page.id === id);
    return -1;
  }

  /** They stand in the order of their pages, which is also that of the Tab key. */
  #place(indices: number[], pages: readonly Page[], layout: PageLayout) {
    const near = new Map<number, PageTile>();
    for (const index of indices) {
      const page = pages[index]!;
      near.set(page.id, this.#all.get(page.id) ?? this.#newTile(page));
    }
    for (const [id, tile] of this.#all) {
      if (near.has(id)) continue;
      this.events.leaves(tile);
      tile.close();
    }
    this.#all = near;
    let previous: PageTile | undefined;
    for (const index of indices) {
      const page = pages[index]!;
      const tile = near.get(page.id)!;
      tile.place(page, index, layout.boxes[index]!);
      tile.standAfter(previous, this.surface);
      if (!this.isNear(index)) tile.dropPicture();
      previous = tile;
    }
  }

  #newTile(page: Page) {
    const tile = new PageTile(page);
    this.events.came(tile);
    return tile;
  }

  close() {
    for (const tile of this.#all.values()) tile.close();
    this.#all = new Map();
  }
}
