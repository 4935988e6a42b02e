import { type FieldPatch, typedField } from '../bridge/forms';
import { putAt } from '../viewer/places';
import type { FieldBox } from './field-box';

/**
 * A field that is in use, as the program draws it: it looks as it will stay. Takes the place of a part of the
 * page's picture, below what lies on the page.
 */
export class FieldPicture {
  #image = new Image();
  #isAsking = false;

  constructor(
    private box: FieldBox,
    private value: () => FieldPatch,
  ) {
    this.#image.alt = '';
    this.#image.hidden = true;
    const page = box.view.element.parentElement!;
    page.insertBefore(this.#image, page.querySelector('.page-layer'));
    box.picture = this.#image;
  }

  /** Calls back whenever the page has another size, as long as the field is in use. */
  followZoom(draw: () => void) {
    const stop = this.box.view.viewer.zoom.subscribe(() => queueMicrotask(draw));
    this.box.control.addEventListener('blur', stop, { once: true });
  }

  /** With none, the page's own is seen. */
  show(picture?: string) {
    if (picture) this.#image.src = `data:image/png;base64,${picture}`;
    else this.#image.removeAttribute('src');
  }

  /** With the value of now, also where that changes meanwhile. Answers nothing if that is under way already. */
  async draw() {
    if (this.#isAsking) return undefined;
    this.#isAsking = true;
    const now = () => JSON.stringify([this.value(), this.box.view.element.offsetWidth]);
    let asked, drawn;
    do {
      asked = now();
      drawn = await this.ask(this.value());
    } while (asked !== now());
    this.#isAsking = false;
    return drawn;
  }

  async ask(patch: FieldPatch) {
    const { view, placed } = this.box;
    const scale = (view.element.offsetWidth * devicePixelRatio) / placed.page.width;
    const { annotIndex, page } = placed.field;
    const drawn = await typedField(view.document.id, { page, annotIndex, patch, scale }).catch(() => undefined);
    if (drawn) putAt(this.#image, drawn.place);
    return drawn;
  }
}
