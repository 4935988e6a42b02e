import { DrawingElement } from '../drawings/drawing-element';
import type { Drawing } from '../drawings/drawings';
import type { Page } from '../documents/open-document';
import '../drawings/drawings.css';
import { newElement } from '../widgets/element';

/** What was drawn on a page, over its thumbnail: the pictures of pages are without it. */
export class SmallDrawings {
  readonly element = newElement('div', { className: 'thumbnail-drawings', inert: true });
  #drawings: readonly Drawing[] = [];
  #page?: Page;

  /** `scale` is in pixels for each point of the page. */
  show(drawings: readonly Drawing[], page: Page, scale: number) {
    const { style } = this.element;
    style.width = `${page.width * scale}px`;
    style.height = `${page.height * scale}px`;
    style.setProperty('--point', `${scale}px`);
    const isSame =
      page === this.#page &&
      drawings.length === this.#drawings.length &&
      drawings.every((drawing, index) => drawing === this.#drawings[index]);
    if (isSame) return;
    this.#page = page;
    this.#drawings = drawings;
    const elements = drawings.map((drawing) => {
      const one = new DrawingElement(drawing);
      one.show(drawing, page);
      return one.element;
    });
    this.element.replaceChildren(...elements);
  }
}
