import { effect, signal } from '@preact/signals';
import { type OpenDocument, type Page, type ZoomMode, newLooks } from '../documents/open-document';
import { rememberPlace } from '../documents/recent-files';
import { listen, newElement } from '../widgets/element';
import { pixelRatio } from '../widgets/pixel-ratio';
import { widthBesidePanels } from '../workspace/places';
import { hasScreenReader } from './screen-reader';
import {
  type Box,
  PageLayout,
  clampZoom,
  largestZoomFor,
  margin,
  nextZoom,
  pixelsPerPoint,
  zoomFor,
} from './layout';
import { PagePictures, type PictureNeeds, type VisiblePage } from './page-pictures';
import type { PageTile } from './page-tile';
import { PageTiles } from './page-tiles';
import type { PictureLoader } from './picture-loader';
import type { PagePoint, Rect } from './places';
import type { Previews } from './previews';

/**
 * A point of the document, held still on the screen while sizes around it change. Beside the page, `x` and
 * `y` are outside 0 to 1.
 */
type Anchor = Pick<OpenDocument['place'], 'page' | 'x' | 'y'>;

/** What lies over the pages. It begins when the first pages are on the screen. */
export interface Cover {
  /** The view is at rest. */
  show(): void;
  /** The view moves. */
  wait(): void;
  /** This page goes. */
  leave(tile: PageTile): void;
  close(): void;
}

const settleTime = 120;

/** Where to scroll to so that a stretch of the surface is in view, in the middle if it was not. */
function shownFrom(scrolled: number, screen: number, start: number, length: number) {
  if (start >= scrolled && start + length <= scrolled + screen) return scrolled;
  return start - Math.max((screen - length) / 2, margin);
}

/** Who is in a form field has gone on from the one whose change arrives. */
const isFilling = () => document.activeElement?.closest('[data-layer=fields]') != null;

/** The scrolled surface with a document's pages, of which only those near the screen exist. */
export class Viewer {
  readonly zoom = signal(1);
  readonly mode = signal<ZoomMode>('fit');
  /** Where people have last pressed on a page, and nothing there has taken it. */
  pressed?: PagePoint;
  /** Scrolls with the pages. */
  readonly surface = newElement('div', { className: 'surface', ariaHidden: 'true' });

  #layout = new PageLayout([], 1, 1, 0);
  #tiles = new PageTiles(this.surface, {
    came: (tile) => this.#pictures.begin(tile),
    leaves: (tile) => this.#cover?.leave(tile),
  });
  #pages: readonly Page[] = [];
  #isRushing = false;
  /** Of the last scrolling: 1 is downwards. */
  #direction = 1;
  #isZooming = false;
  #settling = 0;
  #lastTop = 0;
  /** The page last gone to. It counts as current as long as the view has not moved since. */
  #target?: { page: number; top: number };
  /** None until the first pages are on the screen: making it would keep them from there. */
  #cover?: Cover;
  #pictures: PagePictures;
  /** To which the zoom is fitted: the one that was being read when people asked for it. */
  #fittedPage?: Page;
  #screenTop = 0;
  #firstTouch = new AbortController();
  #cleanUp: (() => void)[];

  constructor(
    readonly scroller: HTMLElement,
    private document: OpenDocument,
    private loader: PictureLoader,
    previews: Previews,
    private newCover: (viewer: Viewer) => Cover,
    /** Where the pages of the document began in the window whose place this one takes. */
    formerTop?: number,
  ) {
    scroller.replaceChildren(this.surface);
    const needs = {
      pages: () => this.#pages,
      tiles: this.#tiles,
      visible: () => this.#visible(),
      motion: () => (this.#isZooming ? 'zooming' : this.#isRushing ? 'rushing' : 'none'),
      direction: () => this.#direction,
      scale: () => this.zoom.peek() * pixelsPerPoint * pixelRatio.peek(),
      seenPart: (index, around) => this.#layout.partInView(index, this.#view, around, pixelRatio.peek()),
    } satisfies PictureNeeds;
    this.#pictures = new PagePictures(document, loader, previews, needs);
    this.mode.value = document.place.zoom;
    this.#pages = document.pages.peek();
    const { fittedTo, page } = document.place;
    this.#fittedPage = this.#pages.find(({ id }) => id === fittedTo) ?? this.#pages[page];
    this.#applyMode();
    this.#layOut(document.place, 0, 0);
    if (document.place.y === 0) this.goToPage(document.place.page);

    this.#screenTop = formerTop ?? scroller.getBoundingClientRect().top;
    const resizing = new ResizeObserver(() => this.#resized());
    resizing.observe(scroller);
    for (const event of ['pointerdown', 'keydown', 'wheel']) {
      const options = { capture: true, once: true, passive: true, signal: this.#firstTouch.signal };
      addEventListener(event, () => this.#firstTouch.abort(), options);
    }
    if (formerTop !== undefined) this.#firstTouch.abort();
    this.#cleanUp = [
      listen(scroller, 'scroll', () => this.#scrolled()),
      listen(scroller, 'wheel', (event) => this.#wheeled(event), { passive: false }),
      () => this.#firstTouch.abort(),
      () => resizing.disconnect(),
      pixelRatio.subscribe(() => this.#keepPlace(() => {})),
      hasScreenReader.subscribe(() => {
        this.#settleSoon();
        this.#update();
      }),
      effect(() => this.#setPages(document.pages.value)),
      () => clearTimeout(this.#settling),
      // Asked only once nothing is awaited for the screen, or has taken too long; needs no picture.
      loader.addSource(1, () => void this.#picturesCame()),
    ];
  }

  /** Where the pages begin in the window. */
  get screenTop() {
    return this.#screenTop;
  }

  #rememberPlace() {
    const { newName, path, place } = this.document;
    if (newName.peek() === undefined) rememberPlace(path.peek(), place);
  }

  close() {
    this.#rememberPlace();
    for (const task of this.#cleanUp) task();
    this.#pictures.close();
    this.#cover?.close();
    this.#tiles.close();
    this.surface.remove();
    this.loader.wake();
  }

  setMode(mode: ZoomMode) {
    this.#fittedPage = this.#pages[this.document.currentPage.peek()];
    this.#keepPlace(() => {
      this.mode.value = mode;
      this.#applyMode();
    });
  }

  /** Zooms by a step and keeps in place where people type, or else the middle of the view. */
  zoomStep(direction: 1 | -1) {
    const { clientWidth, clientHeight } = this.scroller;
    const view = this.scroller.getBoundingClientRect();
    const field = document.activeElement?.closest('.form-field')?.getBoundingClientRect();
    const x = field ? field.left - view.left : -1;
    const y = field ? field.top + field.height / 2 - view.top : -1;
    const isSeen = x >= 0 && y >= 0 && x < clientWidth && y < clientHeight;
    const [left, top] = isSeen ? [x, y] : [clientWidth / 2, clientHeight / 2];
    this.#zoomTo(nextZoom(this.zoom.value, direction), left, top);
  }

  goToPage(index: number) {
    const page = Math.min(Math.max(index, 0), this.#pages.length - 1);
    const box = this.#layout.boxes[page];
    if (!box) return;
    const former = this.#layout.boxes[this.document.currentPage.peek()];
    this.scroller.scrollTop = box.top - margin / 2;
    this.#centre(box);
    // Of a wider one than before, people want to see where its lines begin.
    if (box.width > this.scroller.clientWidth && box.width !== former?.width)
      this.scroller.scrollLeft = box.left - margin;
    this.#target = { page, top: this.scroller.scrollTop };
    this.#scrolled();
    this.#cover?.show();
  }

  goToEnd() {
    this.goToPage(Infinity);
    this.scroller.scrollTop = this.scroller.scrollHeight;
    this.#target = { page: this.#pages.length - 1, top: this.scroller.scrollTop };
    this.#scrolled();
  }

  scrollByScreen(direction: 1 | -1) {
    this.scroller.scrollTop += direction * (this.scroller.clientHeight - 40);
  }

  /**
   * Brings a part of a page into view, in fractions of the page, and does not move when it is
   * there already. What lies over that page is there when it returns.
   */
  reveal(index: number, { x, y, width, height }: Rect) {
    const box = this.#layout.boxes[index];
    if (!box) return;
    this.#beginCover();
    const { scroller } = this;
    const top = box.top + y * box.height;
    const left = box.left + x * box.width;
    scroller.scrollTop = shownFrom(scroller.scrollTop, scroller.clientHeight, top, height * box.height);
    scroller.scrollLeft = shownFrom(scroller.scrollLeft, scroller.clientWidth, left, width * box.width);
    this.#scrolled();
    this.#cover?.show();
  }

  /** The page at a point of the window, or the nearest one below; or measured on the given page. */
  pointAt(clientX: number, clientY: number, page?: Page): PagePoint | undefined {
    const bounds = this.scroller.getBoundingClientRect();
    const left = clientX - bounds.left + this.scroller.scrollLeft;
    const top = clientY - bounds.top + this.scroller.scrollTop;
    const index = page ? this.#pages.findIndex(({ id }) => id === page.id) : this.#layout.pageAt(top);
    const box = this.#layout.boxes[index];
    if (!box) return undefined;
    return {
      page: this.#pages[index]!,
      x: (left - box.left) / box.width,
      y: (top - box.top) / box.height,
    };
  }

  /** Of what is seen: where things are put for those who use no pointer. */
  get middle() {
    const { left, top, width, height } = this.scroller.getBoundingClientRect();
    return this.pointAt(left + width / 2, top + height / 2);
  }

  /** Where a part of a page is in the window now, in sight or not. */
  screenRect(page: Page, { x, y, width, height }: Rect): DOMRect | undefined {
    const box = this.#layout.boxes[this.#pages.findIndex(({ id }) => id === page.id)];
    if (!box) return undefined;
    const { left, top } = this.surface.getBoundingClientRect();
    return new DOMRect(
      left + box.left + x * box.width,
      top + box.top + y * box.height,
      width * box.width,
      height * box.height,
    );
  }

  focus() {
    this.scroller.focus({ preventScroll: true });
  }

  #setPages(pages: readonly Page[]) {
    const anchor = this.#anchorAt(0, 0);
    const anchorPage = this.#pages[anchor.page];
    const changed = newLooks(this.#pages, pages);
    this.#pages = pages;
    const moved = pages.findIndex((page) => page.id === anchorPage?.id);
    this.#applyMode();
    this.#layOut(moved < 0 ? anchor : { ...anchor, page: moved }, 0, 0);
    this.#showOneOf(changed);
  }

  /** Changes, undone ones too, are never made out of sight. */
  #showOneOf(changed: number[]) {
    const isOther = changed.length === this.#pages.length;
    if (isOther || changed.length === 0 || isFilling()) return;
    const visible = new Set([...this.#visible()].map(({ index }) => index));
    if (!changed.some((index) => visible.has(index))) this.goToPage(changed[0]!);
  }

  #applyMode() {
    const { clientWidth: width, clientHeight: height } = this.scroller;
    const page = this.#pages.find(({ id }) => id === this.#fittedPage?.id) ?? this.#pages[0];
    // A surface that is hidden has no size to fit to.
    if (!page || !width || !height) return;
    const mode = this.mode.peek();
    const scrollBar = this.scroller.offsetWidth - width;
    // Panels that come and go beside it must not change the size that nobody has chosen.
    const usual = mode === 'fit' ? Math.min(width, widthBesidePanels() - scrollBar) : width;
    const zoom = zoomFor(mode, page, { width: usual, height });
    this.zoom.value = Math.min(zoom, largestZoomFor(this.#pages));
  }

  #zoomTo(zoom: number, x: number, y: number) {
    const anchor = this.#anchorAt(x, y);
    this.mode.value = Math.min(clampZoom(zoom), largestZoomFor(this.#pages));
    this.zoom.value = this.mode.value;
    this.#layOut(anchor, x, y);
  }

  /**
   * A bar that comes or goes above the pages covers or bares a strip of them: what is being read stays
   * where it is on the screen. Where a page begins there, it makes room instead; and until somebody has
   * touched the window, which is to show where the page begins.
   */
  #resized() {
    const { top } = this.scroller.getBoundingClientRect();
    const shift = top - this.#screenTop;
    this.#screenTop = top;
    const staysInPlace = this.#firstTouch.signal.aborted && !this.#hasBeginningWithin(shift);
    this.#keepPlace(() => this.#applyMode(), staysInPlace ? shift : 0);
  }

  #hasBeginningWithin(strip: number) {
    const { scrollTop } = this.scroller;
    const box = this.#layout.boxes[this.#layout.pageAt(scrollTop + strip)];
    return box !== undefined && box.top >= scrollTop && box.top < scrollTop + strip;
  }

  #keepPlace(change: () => void, shift = 0) {
    const anchor = this.#anchorAt(0, shift);
    change();
    this.#layOut(anchor, 0, 0);
  }

  #anchorAt(x: number, y: number): Anchor {
    const left = this.scroller.scrollLeft + x;
    const top = this.scroller.scrollTop + y;
    const page = this.#layout.pageAt(top);
    const box = this.#layout.boxes[page];
    if (!box) return { page: 0, x: 0, y: 0 };
    return { page, x: (left - box.left) / box.width, y: (top - box.top) / box.height };
  }

  /** Lays the pages out anew and brings the anchor to this point of the view. */
  #layOut(anchor: Anchor, x: number, y: number) {
    const { scroller } = this;
    this.#layout = new PageLayout(
      this.#pages,
      this.zoom.peek(),
      pixelRatio.peek(),
      scroller.clientWidth,
    );
    this.surface.style.width = this.#layout.isWide ? `${this.#layout.width}px` : '100%';
    this.surface.style.height = `${this.#layout.height}px`;
    this.surface.style.setProperty('--point', `${this.zoom.peek() * pixelsPerPoint}px`);
    const box = this.#layout.boxes[Math.min(anchor.page, this.#pages.length - 1)];
    if (box) {
      // The view cuts fractions off, and would creep upwards with every turn.
      scroller.scrollTop = Math.round(box.top + anchor.y * box.height - y);
      scroller.scrollLeft = Math.round(box.left + anchor.x * box.width - x);
      if (typeof this.mode.peek() !== 'number') this.#centre(box);
    }
    this.#lastTop = scroller.scrollTop;
    this.#settleSoon();
    this.#update();
  }

  /** Wider pages elsewhere in the document do not push a page that fits to one side. */
  #centre({ left, width }: Box) {
    const { clientWidth } = this.scroller;
    if (width <= clientWidth) this.scroller.scrollLeft = left + (width - clientWidth) / 2;
  }

  #wheeled(event: WheelEvent) {
    if (!event.ctrlKey) return;
    event.preventDefault();
    const bounds = this.scroller.getBoundingClientRect();
    const turn = Math.min(Math.max(event.deltaY, -60), 60);
    this.#isZooming = true;
    this.#settleSoon();
    this.#zoomTo(
      this.zoom.value * Math.exp(-turn / 300),
      event.clientX - bounds.left,
      event.clientY - bounds.top,
    );
  }

  #scrolled() {
    const top = this.scroller.scrollTop;
    const distance = top - this.#lastTop;
    this.#lastTop = top;
    this.#direction = Math.sign(distance) || this.#direction;
    this.#isRushing = Math.abs(distance) > this.scroller.clientHeight / 2;
    this.#cover?.wait();
    this.#settleSoon();
    this.#update();
  }

  #settleSoon() {
    clearTimeout(this.#settling);
    this.#settling = window.setTimeout(() => {
      this.#isRushing = false;
      this.#isZooming = false;
      this.#cover?.show();
      this.loader.wake();
      this.#rememberPlace();
    }, settleTime);
  }

  #update() {
    this.#tiles.show(this.#pages, this.#layout, this.scroller.scrollTop, this.scroller.clientHeight);
    this.#notePlace();
    this.loader.wake();
  }

  /** The pages that are near the screen. */
  get tiles(): Iterable<PageTile> {
    return this.#tiles.all.values();
  }

  get tilesInSight() {
    return [...this.#visible()].flatMap(({ page }) => this.#tiles.all.get(page.id) ?? []);
  }

  #picturesCame() {
    if (this.#cover) return;
    // The second frame begins when the first, with the pictures, is painted.
    requestAnimationFrame(() => requestAnimationFrame(() => this.#beginCover()));
  }

  #beginCover() {
    if (this.#cover || !this.surface.isConnected) return;
    this.surface.ariaHidden = null;
    this.#cover = this.newCover(this);
  }

  #notePlace() {
    if (this.#target?.top !== this.scroller.scrollTop) this.#target = undefined;
    this.document.currentPage.value = this.#target?.page ?? this.#mostVisiblePage();
    const fittedTo = this.#fittedPage?.id;
    this.document.place = { zoom: this.mode.peek(), fittedTo, ...this.#anchorAt(0, 0) };
  }

  #mostVisiblePage() {
    let most = { index: 0, share: 0 };
    for (const { index, share } of this.#visible())
      if (share > most.share + 0.01) most = { index, share };
    return most.index;
  }

  *#visible(): Iterable<VisiblePage> {
    for (const { index, share } of this.#layout.inView(this.#view)) yield { index, page: this.#pages[index]!, share };
  }

  /** The part of the surface that is seen. */
  get #view(): Box {
    const { scrollLeft: left, scrollTop: top, clientWidth: width, clientHeight: height } = this.scroller;
    return { left, top, width, height };
  }
}
