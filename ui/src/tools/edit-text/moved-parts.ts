import type { Rect } from '../../bridge/boxes';
import type { MovedPart } from '../../bridge/text';
import type { PageView } from '../../viewer/layers';
import { putAt } from '../../viewer/places';
import { newCanvas, newElement } from '../../widgets/element';

/** In points: letters are not that high, the rules of a table are. */
const longestStem = 12;

/** What makes way for a paragraph: it moves while people type, as it will once they are done. */
export class MovedParts {
  #layer = newElement('div', { className: 'moved-parts page-ground' });
  /** The page as it was. */
  #picture?: HTMLCanvasElement;
  #parts: { part: HTMLCanvasElement; rules: HTMLCanvasElement }[] = [];
  #places = '';

  constructor(
    private view: PageView,
    private colour: string,
    /** Stands above it. */
    private editor: HTMLElement,
  ) {}

  move(parts: readonly MovedPart[]) {
    const places = JSON.stringify(parts.map(({ place }) => place));
    if (places !== this.#places) this.#cut(parts.map(({ place }) => place));
    this.#places = places;
    const pixels = this.view.element.offsetHeight / this.view.page.peek().height;
    this.#parts.forEach(({ part, rules }, index) => {
      const shift = Math.round(parts[index]!.shift * pixels);
      part.style.transform = `translateY(${shift}px)`;
      rules.style.height = `${Math.max(shift, 0)}px`;
    });
  }

  close() {
    this.#layer.remove();
  }

  #cut(places: readonly Rect[]) {
    this.#picture ??= this.#copyPage();
    const { width: across, height: down } = this.#picture ?? { width: 0, height: 0 };
    const grounds: HTMLElement[] = [];
    this.#parts = places.map((place) => {
      // Whole pixels, or everything would look a little blurred.
      const [left, top] = [Math.round(place.x * across), Math.round(place.y * down)];
      const width = Math.max(Math.round((place.x + place.width) * across) - left, 1);
      const height = Math.max(Math.round((place.y + place.height) * down) - top, 1);
      const part = newCanvas(width, height);
      const rules = this.#rulesAbove(left, top, width);
      const ground = newElement('div');
      if (this.#picture) part.getContext('2d')!.drawImage(this.#picture, -left, -top);
      const whole = { x: left / across, y: top / down, width: width / across, height: height / down };
      for (const element of [ground, rules, part]) putAt(element, whole);
      ground.style.background = this.colour;
      grounds.push(ground);
      return { part, rules };
    });
    // Where gaps close, the words above stay to be seen.
    const pictures = [...this.#parts.map(({ rules }) => rules), ...this.#parts.map(({ part }) => part).reverse()];
    this.#layer.replaceChildren(...grounds, ...pictures);
    // They may move up, to where the paragraph was, but not down beyond the last one's end.
    const end = Math.max(0, ...places.map(({ y, height }) => y + height));
    this.#layer.style.clipPath = `inset(-100vh 0 ${100 * (1 - end)}%)`;
    if (this.#picture) this.editor.before(this.#layer);
  }

  #copyPage() {
    const page = this.view.element.closest('.page');
    const picture = page?.querySelector<HTMLImageElement>('.page-picture > img');
    if (!picture?.complete || !picture.naturalWidth) return undefined;
    const copy = newCanvas(picture.naturalWidth, picture.naturalHeight);
    copy.getContext('2d')!.drawImage(picture, 0, 0);
    return copy;
  }

  /** A table's rules that lead down to a part, and grounds of cells: they go on as far as it moves. */
  #rulesAbove(left: number, top: number, width: number) {
    const rules = newCanvas(width, 1);
    const stem = (longestStem * (this.#picture?.height ?? 0)) / this.view.page.peek().height;
    const height = Math.min(Math.ceil(stem), top);
    if (height === 0) return rules;
    const { data } = this.#picture!.getContext('2d')!.getImageData(left, top - height, width, height);
    const row = new ImageData(width, 1);
    const isPaper = (at: number) => `rgb(${data[at]} ${data[at + 1]} ${data[at + 2]})` === this.colour;
    for (let x = 0; x < width; x++) {
      let y = 0;
      while (y < height && !isPaper(4 * (y * width + x))) y++;
      const last = 4 * ((height - 1) * width + x);
      if (y === height) row.data.set(data.subarray(last, last + 4), 4 * x);
    }
    rules.getContext('2d')!.putImageData(row, 0, 0);
    return rules;
  }
}
