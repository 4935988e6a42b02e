import { signal } from '@preact/signals';
import type { Page } from '../documents/open-document';
import { newCanvas, newElement } from '../widgets/element';
import { freePicture } from './free-picture';
import type { Box } from './layout';
import { putAt } from './places';
import { text } from './texts';

interface SharpPart {
  look: number;
  scale: number;
  area: Box;
}

/** One page on the surface. It keeps its picture, stretched, until the next one is ready. */
export class PageTile {
  // Of a group, screen readers would leave out every second line.
  readonly element = newElement('div', { className: 'page', role: 'article' });
  /** In the same place, above all pages. */
  readonly above = newElement('div', { className: 'page-above' });
  readonly page;
  /** Where the page stands now, counted from 0. */
  readonly index = signal(0);
  /** The `look` that its picture shows. */
  readonly drawn = signal<number | undefined>(undefined);
  #picture = newElement('div', { className: 'page-picture' });
  #box?: Box;
  #number?: number;
  #shown?: { look: number; scale: number };
  #hasFailed = false;
  #part?: SharpPart;
  #partPicture?: HTMLImageElement;

  constructor(page: Page) {
    this.page = signal(page);
    this.#picture.dataset.waiting = text().pageIsDrawn;
    this.element.append(this.#picture);
  }

  place(page: Page, index: number, box: Box) {
    // While scrolling, most tiles stand where they stood: writing it again would cost a layout.
    if (this.#box === box && this.page.peek() === page) return;
    this.page.value = page;
    this.index.value = index;
    if (this.#number !== index + 1) {
      this.#number = index + 1;
      this.element.ariaLabel = text().page(index + 1);
      this.element.dataset.page = String(index + 1);
    }
    if (this.#box === box) return;
    this.#box = box;
    const { left, top, width, height } = box;
    for (const { style } of [this.element, this.above]) {
      style.left = `${left}px`;
      style.top = `${top}px`;
      style.width = `${width}px`;
      style.height = `${height}px`;
    }
  }

  standAfter(previous: PageTile | undefined, surface: HTMLElement) {
    const before = previous?.above ?? null;
    if (this.element.parentNode === surface && this.element.previousSibling === before) return;
    if (before) before.after(this.element, this.above);
    else surface.prepend(this.element, this.above);
  }

  contains(element: Element) {
    return this.element.contains(element) || this.above.contains(element);
  }

  /** Whether the picture shows the page as it is now, at this scale. */
  shows(scale: number) {
    return this.#shown?.look === this.page.peek().look && this.#shown.scale === scale;
  }

  /** What of the page is drawn more sharply than the whole. */
  get part(): SharpPart | undefined {
    return this.#part;
  }

  /** None when it could not be drawn. */
  showPart(part: SharpPart, picture?: HTMLImageElement) {
    this.#dropPart();
    this.#part = part;
    if (!picture) return;
    picture.className = 'page-part';
    const { left, top, width, height } = part.area;
    // In fractions of the page, it stays in place while that is zoomed.
    const page = this.page.peek();
    const wholeWidth = Math.round(page.width * part.scale);
    const wholeHeight = Math.round(page.height * part.scale);
    putAt(picture, {
      x: left / wholeWidth,
      y: top / wholeHeight,
      width: width / wholeWidth,
      height: height / wholeHeight,
    });
    this.#picture.after((this.#partPicture = picture));
  }

  #dropPart() {
    freePicture(this.#partPicture);
    this.#partPicture?.remove();
    this.#partPicture = this.#part = undefined;
  }

  get isEmpty() {
    return !this.#picture.hasChildNodes();
  }

  showPicture(picture: HTMLImageElement, look: number, scale: number) {
    this.#shown = { look, scale };
    this.#hasFailed = false;
    if (this.#part?.look !== look) this.#dropPart();
    this.#setContent(picture);
    this.drawn.value = look;
  }

  /** Stands in until the picture comes; drawn at once, unlike an image element. */
  showPreview(preview: HTMLImageElement) {
    if (this.#shown || this.#hasFailed) return;
    const canvas = newCanvas(preview.naturalWidth, preview.naturalHeight);
    canvas.getContext('2d')!.drawImage(preview, 0, 0);
    this.#setContent(canvas);
  }

  showFailure(text: string, look: number, scale: number) {
    this.#shown = { look, scale };
    this.#hasFailed = true;
    this.#setContent(newElement('p', { textContent: text }));
  }

  dropPicture() {
    if (!this.#shown) return;
    freePicture(this.#picture.firstElementChild);
    this.#picture.replaceChildren();
    this.#shown = undefined;
    this.#dropPart();
  }

  close() {
    this.dropPicture();
    this.element.remove();
    this.above.remove();
  }

  #setContent(content: HTMLElement) {
    freePicture(this.#picture.firstElementChild);
    this.#picture.replaceChildren(content);
  }
}
