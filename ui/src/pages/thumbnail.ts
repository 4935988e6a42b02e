import type { Page } from '../documents/open-document';
import type { Drawing } from '../drawings/drawings';
import { freePicture } from '../viewer/free-picture';
import { newElement } from '../widgets/element';
import { pixelRatio } from '../widgets/pixel-ratio';
import type { GridLayout } from './grid';
import { SmallDrawings } from './small-drawings';
import { text } from './texts';

/** One page in the grid of thumbnails. */
export class Thumbnail {
  readonly element = newElement('div', { className: 'thumbnail', role: 'option' });
  #frame = newElement('div', { className: 'thumbnail-frame' });
  #canvas = newElement('canvas');
  #drawings = new SmallDrawings();
  #number = newElement('span');
  #drawn?: HTMLImageElement;

  constructor(surface: HTMLElement) {
    this.element.dataset.testid = 'thumbnail';
    this.#frame.append(this.#canvas, this.#drawings.element);
    this.element.append(this.#frame, this.#number);
    surface.append(this.element);
  }

  get index() {
    return Number(this.element.dataset.page) - 1;
  }

  show(page: Page, index: number, grid: GridLayout, drawings: readonly Drawing[], picture?: HTMLImageElement) {
    const { element } = this;
    const { cellWidth, pictureHeight } = grid;
    const { left, top } = grid.cell(index);
    const scale = Math.min((cellWidth - 8) / page.width, (pictureHeight - 8) / page.height);
    element.style.transform = `translate(${left}px, ${top}px)`;
    element.style.width = `${cellWidth}px`;
    this.#frame.style.height = `${pictureHeight}px`;
    const width = Math.round(page.width * scale);
    const height = Math.round(page.height * scale);
    this.#canvas.style.width = `${width}px`;
    this.#canvas.style.height = `${height}px`;
    this.#drawings.show(drawings, page, scale);
    element.id = `thumbnail-${page.id}`;
    element.dataset.page = String(index + 1);
    element.ariaLabel = text().page(index + 1);
    element.ariaPosInSet = String(index + 1);
    element.ariaSetSize = String(grid.count);
    this.#number.textContent = String(index + 1);
    if (!picture || this.#drawn === picture) return;
    this.#drawn = picture;
    drawSmoothly(this.#canvas, picture, width, height);
  }

  mark(isSelected: boolean, isCurrent: boolean) {
    this.element.ariaSelected = String(isSelected);
    this.element.classList.toggle('current', isCurrent);
  }

  close() {
    freePicture(this.#canvas);
    this.element.remove();
  }
}

/** Brings the picture to the size on the screen here: stretched canvases look coarse. */
function drawSmoothly(
  canvas: HTMLCanvasElement,
  picture: HTMLImageElement,
  width: number,
  height: number,
) {
  canvas.width = Math.round(width * pixelRatio.peek());
  canvas.height = Math.round(height * pixelRatio.peek());
  const context = canvas.getContext('2d')!;
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, canvas.width, canvas.height);
}
