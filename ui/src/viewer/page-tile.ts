import type { Page } from '../documents/open-document';
import { freePicture } from './free-picture';
import type { Box } from './layout';

/** One page on the surface. It keeps its picture, stretched, until the next one is ready. */
export class PageTile {
  readonly element = document.createElement('div');
  #box?: Box;
  #content?: HTMLElement;
  #shown?: { look: number; scale: number };
  #hasFailed = false;

  constructor(public page: Page) {
    this.element.className = 'page';
    this.element.setAttribute('role', 'img');
  }

  place(box: Box, number: number, label: string) {
    // While scrolling, most tiles stand where they stood: writing it again would cost a layout.
    if (this.#box === box) return;
    this.#box = box;
    this.element.ariaLabel = label;
    this.element.dataset.page = String(number);
    const { left, top, width, height } = box;
    const { style } = this.element;
    style.left = `${left}px`;
    style.top = `${top}px`;
    style.width = `${width}px`;
    style.height = `${height}px`;
  }

  /** Whether the picture shows the page as it is now, at this scale. */
  shows(scale: number) {
    return this.#shown?.look === this.page.look && this.#shown.scale === scale;
  }

  get isEmpty() {
    return !this.#content;
  }

  showPicture(picture: HTMLImageElement, look: number, scale: number) {
    picture.alt = '';
    picture.draggable = false;
    this.#shown = { look, scale };
    this.#hasFailed = false;
    this.#setContent(picture);
  }

  /** Stands in until the picture comes; drawn at once, unlike an image element. */
  showPreview(preview: HTMLImageElement) {
    if (this.#shown || this.#hasFailed) return;
    const canvas = document.createElement('canvas');
    canvas.width = preview.naturalWidth;
    canvas.height = preview.naturalHeight;
    canvas.getContext('2d')!.drawImage(preview, 0, 0);
    this.#setContent(canvas);
  }

  showFailure(text: string, look: number, scale: number) {
    this.#shown = { look, scale };
    this.#hasFailed = true;
    const message = document.createElement('p');
    message.textContent = text;
    this.#setContent(message);
  }

  close() {
    freePicture(this.#content);
    this.element.remove();
  }

  /** Layers of tools lie above the content and stay. */
  #setContent(content: HTMLElement) {
    freePicture(this.#content);
    this.#content?.remove();
    this.#content = content;
    this.element.prepend(content);
  }
}
