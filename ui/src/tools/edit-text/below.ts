import type { Rect } from '../../bridge/boxes';
import { type PageView, putAt } from '../../viewer/layers';

/** In pixels: letters reach a little out of the area that they stand in. */
const overhang = 2;

/** The part of a page that follows a paragraph: it moves while people type, as it will once they are done. */
export class PageBelow {
  #ground?: HTMLElement;
  #canvas = document.createElement('canvas');

  constructor(
    private view: PageView,
    private area: Rect | null,
    private colour: string,
    /** Stands above it. */
    private editor: HTMLElement,
  ) {}

  /** In pixels of the screen. */
  moveBy(distance: number) {
    if (!this.area || (!this.#ground && distance === 0)) return;
    this.#ground ??= this.#cut(this.area);
    this.#canvas.style.transform = `translateY(${Math.round(distance)}px)`;
  }

  close() {
    this.#ground?.remove();
  }

  #cut({ x, y, width, height }: Rect) {
    const picture = this.view.element
      .closest('.page')
      ?.querySelector<HTMLImageElement>('.page-picture > img');
    const ground = document.createElement('div');
    ground.className = 'paragraph-below';
    if (!picture?.complete || !picture.naturalWidth) return ground;
    // Whole pixels, or everything would look a little blurred.
    const [across, down] = [picture.naturalWidth, picture.naturalHeight];
    const [left, top] = [Math.max(Math.floor(x * across) - overhang, 0), Math.ceil(y * down)];
    const right = Math.min(Math.ceil((x + width) * across) + overhang, across);
    const bottom = Math.floor((y + height) * down);
    const size = { width: Math.max(right - left, 1), height: Math.max(bottom - top, 1) };
    Object.assign(this.#canvas, size);
    this.#canvas.getContext('2d')!.drawImage(picture, -left, -top);
    putAt(ground, {
      x: left / across,
      y: top / down,
      width: size.width / across,
      height: size.height / down,
    });
    ground.style.background = this.colour;
    ground.append(this.#canvas);
    this.editor.before(ground);
    return ground;
  }
}
