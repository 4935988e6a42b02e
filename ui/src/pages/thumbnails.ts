import { effect, untracked } from '@preact/signals';
import { asksForMenu } from '../actions/keys';
import { type OpenDocument, type Page, newLooks } from '../documents/open-document';
import type { Previews } from '../viewer/previews';
import { pictureLoader, previewsOf } from '../viewer/viewer-view';
import { listen, newElement } from '../widgets/element';
import { followPointer } from '../widgets/follow-pointer';
import type { Point } from '../files/dropping';
import { GridLayout } from './grid';
import { pickPage } from './selection';
import { Thumbnail } from './thumbnail';

interface Events {
  /** A page was picked and should be shown. */
  show(index: number): void;
  /** A page was chosen to be read, by a double click or Enter. */
  read(index: number): void;
  move(target: number): void;
  menu(x: number, y: number): void;
}

const dragDistance = 5;
const edge = 40;

/** The document's pages as small pictures, to select, move and find them. */
export class Thumbnails {
  #previews: Previews;
  #surface = newElement('div', { className: 'thumbnail-surface', role: 'presentation' });
  #marker = newElement('div', { className: 'drop-marker' });
  /** Those near the view, by the ids of their pages. */
  #shown = new Map<number, Thumbnail>();
  #grid = new GridLayout([], 100, 100);
  #pages: readonly Page[] = [];
  /** The page that arrow keys start from. */
  #focused = 0;
  /** The page that a selection with Shift starts from. */
  #from = 0;
  #marking = 0;
  #cleanUp: (() => void)[];

  constructor(
    private scroller: HTMLElement,
    private document: OpenDocument,
    private cellWidth: number,
    private events: Events,
  ) {
    this.#previews = previewsOf(document);
    scroller.replaceChildren(this.#surface);

    const resizing = new ResizeObserver(() => this.#layOut());
    resizing.observe(scroller);
    this.#cleanUp = [
      listen(scroller, 'scroll', () => this.#update()),
      listen(scroller, 'pointerdown', (event) => this.#pressed(event)),
      listen(scroller, 'dblclick', (event) => this.#at(event, (index) => events.read(index))),
      listen(scroller, 'contextmenu', (event) => this.#menuAsked(event)),
      listen(scroller, 'keydown', (event) => this.#keyPressed(event)),
      () => resizing.disconnect(),
      effect(() => {
        this.#setPages(document.pages.value);
      }),
      effect(() => {
        this.#startAtSelection(document.selection.value);
        this.#update();
      }),
      effect(() => {
        void document.drawings.all.value;
        this.#update();
      }),
      effect(() => this.#follow(document.currentPage.value)),
      this.#previews.listen((page) => this.#previewCame(page)),
      pictureLoader.addSource(1, () => this.#nextPicture()),
    ];
  }

  close() {
    this.markGap(undefined);
    for (const task of this.#cleanUp) task();
    for (const thumbnail of this.#shown.values()) thumbnail.close();
    pictureLoader.wake();
  }

  #setPages(pages: readonly Page[]) {
    const former = this.#pages;
    const changed = former.length > 0 ? newLooks(former, pages) : [];
    const focused = pages.findIndex(({ id }) => id === former[this.#focused]?.id);
    const hasMoved = focused >= 0 && focused !== this.#focused;
    this.#pages = pages;
    this.#layOut();
    if (hasMoved) this.#focused = this.#from = focused;
    if (changed.length > 0) this.#showOneOf(changed);
    else if (hasMoved) this.#scrollTo(focused);
  }

  #showOneOf(changed: number[]) {
    const [first, end] = this.#visible();
    if (!changed.some((index) => index >= first && index < end)) this.#scrollTo(changed[0]!);
  }

  #layOut() {
    if (!this.scroller.clientWidth) return;
    this.#grid = new GridLayout(this.#pages, this.cellWidth, this.scroller.clientWidth);
    this.#surface.style.height = `${this.#grid.height}px`;
    this.#update();
  }

  #update() {
    const { scrollTop, clientHeight } = this.scroller;
    const first = this.#grid.rowStart(scrollTop - clientHeight / 2);
    const end = this.#grid.rowStart(scrollTop + 1.5 * clientHeight) + this.#grid.columns;
    const near = new Map<number, Thumbnail>();
    for (let index = first; index < Math.min(end, this.#pages.length); index++) {
      const page = this.#pages[index]!;
      const thumbnail = this.#shown.get(page.id) ?? new Thumbnail(this.#surface);
      this.#show(thumbnail, page, index);
      near.set(page.id, thumbnail);
    }
    for (const [id, thumbnail] of this.#shown) if (!near.has(id)) thumbnail.close();
    this.#shown = near;
    pictureLoader.wake();
  }

  #show(thumbnail: Thumbnail, page: Page, index: number) {
    const { drawings, selection, currentPage } = this.document;
    const drawn = untracked(() => drawings.on(page));
    thumbnail.show(page, index, this.#grid, drawn, this.#previews.get(page));
    thumbnail.mark(selection.peek().has(page.id), index === currentPage.peek());
  }

  #previewCame(page: Page) {
    const thumbnail = this.#shown.get(page.id);
    if (thumbnail) this.#show(thumbnail, page, thumbnail.index);
  }

  /** The first cell in sight, and the one after the last. */
  #visible(): [number, number] {
    const { scrollTop, clientHeight } = this.scroller;
    const { columns } = this.#grid;
    return [
      this.#grid.rowStart(scrollTop),
      this.#grid.rowStart(scrollTop + clientHeight) + columns,
    ];
  }

  #nextPicture() {
    for (const page of this.#pages.slice(...this.#visible())) {
      const request = this.#previews.request(page);
      if (request) return request;
    }
    return undefined;
  }

  /** Pages are also selected by what was done with them, such as duplicating. */
  #startAtSelection(selected: ReadonlySet<number>) {
    if (selected.size === 0 || selected.has(this.#pages[this.#focused]?.id ?? -1)) return;
    this.#focused = this.#from = this.#pages.findIndex(({ id }) => selected.has(id));
  }

  /** Keeps the page being read in sight, and has the arrow keys start there. */
  #follow(index: number) {
    if (index !== this.#focused) this.#focused = this.#from = index;
    this.#update();
    this.#scrollTo(index);
  }

  #scrollTo(index: number) {
    const { top } = this.#grid.cell(index);
    const { scrollTop, clientHeight } = this.scroller;
    const bottom = top + this.#grid.rowHeight;
    if (top < scrollTop) this.scroller.scrollTop = top - 12;
    else if (bottom > scrollTop + clientHeight) this.scroller.scrollTop = bottom - clientHeight;
  }

  #at(event: MouseEvent, then: (index: number) => void) {
    const element = (event.target as Element).closest<HTMLElement>('.thumbnail');
    if (element) then(Number(element.dataset.page) - 1);
  }

  #pick(index: number, event: { ctrlKey: boolean; shiftKey: boolean }) {
    const ids = this.#pages.map((page) => page.id);
    const { selection } = this.document;
    const options = { toggle: event.ctrlKey, extend: event.shiftKey };
    selection.value = pickPage(ids, selection.value, this.#from, index, options);
    if (!event.shiftKey) this.#from = index;
    this.#focused = index;
    this.scroller.setAttribute('aria-activedescendant', `thumbnail-${ids[index]}`);
    this.events.show(index);
  }

  #pressed(event: PointerEvent) {
    if (event.button !== 0) return;
    this.#at(event, (index) => {
      const isSelected = this.document.selection.value.has(this.#pages[index]!.id);
      const isPlain = !event.ctrlKey && !event.shiftKey;
      // Pressing one of several selected pages may begin to drag them all.
      if (!isSelected || !isPlain) this.#pick(index, event);
      this.#watchDrag(event, () => isSelected && isPlain && this.#pick(index, event));
    });
  }

  #watchDrag(start: PointerEvent, clicked: () => void) {
    const { scroller } = this;
    let latest: Point | undefined;
    const moved = (event: PointerEvent) => {
      const distance = Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY);
      if (!latest && distance < dragDistance) return;
      if (!latest) scroller.setPointerCapture(start.pointerId);
      scroller.classList.add('dragging');
      latest = { x: event.clientX, y: event.clientY };
      this.markGap(this.#isOver(latest) ? latest : undefined);
    };
    const ended = (isReleased: boolean) => {
      this.markGap(undefined);
      scroller.classList.remove('dragging');
      if (!latest) clicked();
      else if (isReleased && this.#isOver(latest)) this.events.move(this.gapAt(latest));
    };
    followPointer(moved, ended);
  }

  #isOver({ x, y }: Point) {
    const { left, top, right, bottom } = this.scroller.getBoundingClientRect();
    return x >= left && x < right && y >= top && y < bottom;
  }

  /** The place between two pages that is nearest to a point of the window. */
  gapAt({ x, y }: Point) {
    const { left, top } = this.scroller.getBoundingClientRect();
    return this.#grid.gapAt(x - left, y - top + this.scroller.scrollTop);
  }

  /** Shows that place as long as something is held there, and scrolls at the upper and lower end. */
  markGap(point: Point | undefined) {
    cancelAnimationFrame(this.#marking);
    if (!point) return this.#marker.remove();
    const { top, bottom } = this.scroller.getBoundingClientRect();
    if (point.y < top + edge) this.scroller.scrollTop -= (top + edge - point.y) / 3;
    if (point.y > bottom - edge) this.scroller.scrollTop += (point.y - bottom + edge) / 3;
    this.#showMarker(this.gapAt(point));
    this.#marking = requestAnimationFrame(() => this.markGap(point));
  }

  #showMarker(target: number) {
    const { left, top, width, height } = this.#grid.marker(target);
    const { style } = this.#marker;
    style.transform = `translate(${left}px, ${top}px)`;
    style.width = `${width}px`;
    style.height = `${height}px`;
    if (!this.#marker.isConnected) this.#surface.append(this.#marker);
  }

  #menuAsked(event: MouseEvent) {
    event.preventDefault();
    this.#at(event, (index) => {
      if (!this.document.selection.value.has(this.#pages[index]!.id))
        this.#pick(index, { ctrlKey: false, shiftKey: false });
      this.events.menu(event.clientX, event.clientY);
    });
  }

  #showMenuAtFocused() {
    const page = this.#pages[this.#focused]!;
    if (!this.document.selection.value.has(page.id))
      this.#pick(this.#focused, { ctrlKey: false, shiftKey: false });
    this.#scrollTo(this.#focused);
    const { left, top, width, height } = this.#shown.get(page.id)!.element.getBoundingClientRect();
    this.events.menu(left + width / 2, top + height / 2);
  }

  #keyPressed(event: KeyboardEvent) {
    if (event.altKey) return;
    const last = this.#pages.length - 1;
    const { columns } = this.#grid;
    const next = {
      ArrowUp: this.#focused - columns,
      ArrowDown: this.#focused + columns,
      ArrowLeft: this.#focused - 1,
      ArrowRight: this.#focused + 1,
      Home: 0,
      End: last,
    }[event.key];
    if (next !== undefined) {
      const index = Math.min(Math.max(next, 0), last);
      this.#pick(index, { ctrlKey: false, shiftKey: event.shiftKey });
      this.#scrollTo(index);
    } else if (asksForMenu(event)) this.#showMenuAtFocused();
    else if (event.key === ' ') this.#pick(this.#focused, event);
    else if (event.key === 'Enter') this.events.read(this.#focused);
    else if (event.ctrlKey && event.key.toLowerCase() === 'a')
      this.document.selection.value = new Set(this.#pages.map((page) => page.id));
    else return;
    event.preventDefault();
  }
}
