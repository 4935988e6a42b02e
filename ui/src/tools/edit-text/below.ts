import type { Rect } from '../../bridge/boxes';
import type { MovedPart } from '../../bridge/text';
import { type PageView, putAt } from '../../viewer/layers';

/** In pixels: letters reach a little out of the area that they stand in. */
const overhang = 2;
/** In points: letters are not that high, the rules of a table are. */
const longestStem = 12;

/** The part of a page that follows a paragraph: it moves while people type, as it will once they are done. */
export class PageBelow {
  #ground?: HTMLElement;
  /** All of it, as it was. */
  #picture = document.createElement('canvas');
  /** What moves alike, from the top down, and where each begins. */
  #bands: HTMLCanvasElement[] = [];
  #tops = '';
  /** One row of pixels, drawn as high as the part has moved. */
  #rules = document.createElement('canvas');

  constructor(
    private view: PageView,
    private area: Rect | null,
    private colour: string,
    /** Stands above it. */
    private editor: HTMLElement,
  ) {}

  move(parts: readonly MovedPart[]) {
    const bands = parts.filter(({ shift }, index) => Math.abs(shift - (parts[index - 1]?.shift ?? Infinity)) > 0.1);
    const isAtRest = bands.every(({ shift }) => Math.abs(shift) < 0.1);
    if (!this.area || (!this.#ground && isAtRest)) return;
    this.#ground ??= this.#cut(this.area);
    const tops = bands.map(({ top }) => (top - this.area!.y) / this.area!.height);
    if (tops.join() !== this.#tops) this.#cutBands(tops);
    this.#tops = tops.join();
    const pixels = this.view.element.offsetHeight / this.view.page.peek().height;
    this.#bands.forEach((band, index) => {
      band.style.transform = `translateY(${Math.round(bands[index]!.shift * pixels)}px)`;
    });
    this.#rules.style.height = `${Math.max(Math.round((bands[0]?.shift ?? 0) * pixels), 0)}px`;
  }

  #cutBands(tops: readonly number[]) {
    const { width, height } = this.#picture;
    const row = (top: number | undefined) => Math.round(Math.min(Math.max(top ?? 1, 0), 1) * height);
    this.#bands.forEach((band) => band.remove());
    this.#bands = tops.map((top, index) => {
      const from = index === 0 ? 0 : row(top);
      const rows = Math.max(row(tops[index + 1]) - from, 1);
      const band = Object.assign(document.createElement('canvas'), { width, height: rows });
      if (width > 0) band.getContext('2d')!.drawImage(this.#picture, 0, -from);
      band.style.top = `${(100 * from) / height}%`;
      band.style.height = `${(100 * rows) / height}%`;
      // Where gaps close, the words above stay to be seen.
      this.#rules.after(band);
      return band;
    });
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
    Object.assign(this.#picture, size);
    this.#picture.getContext('2d')!.drawImage(picture, -left, -top);
    putAt(ground, {
      x: left / across,
      y: top / down,
      width: size.width / across,
      height: size.height / down,
    });
    ground.style.background = this.colour;
    this.#drawRules(picture, left, top, size.width);
    ground.append(this.#rules);
    this.editor.before(ground);
    return ground;
  }

  /** The table's rules that lead down to the part, and grounds of cells: they go on as far as it moves. */
  #drawRules(picture: HTMLImageElement, left: number, top: number, width: number) {
    const stem = (longestStem * picture.naturalHeight) / this.view.page.peek().height;
    const height = Math.min(Math.ceil(stem), top);
    Object.assign(this.#rules, { className: 'paragraph-rules', width, height: 1 });
    if (height === 0) return;
    const band = Object.assign(document.createElement('canvas'), { width, height });
    const context = band.getContext('2d')!;
    context.drawImage(picture, left, top - height, width, height, 0, 0, width, height);
    const { data } = context.getImageData(0, 0, width, height);
    const row = new ImageData(width, 1);
    const isPaper = (at: number) => `rgb(${data[at]} ${data[at + 1]} ${data[at + 2]})` === this.colour;
    for (let x = 0; x < width; x++) {
      let y = 0;
      while (y < height && !isPaper(4 * (y * width + x))) y++;
      const last = 4 * ((height - 1) * width + x);
      if (y === height) row.data.set(data.subarray(last, last + 4), 4 * x);
    }
    this.#rules.getContext('2d')!.putImageData(row, 0, 0);
  }
}
