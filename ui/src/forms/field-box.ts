import { effect } from '@preact/signals';
import { failureText } from '../bridge/failure-text';
import type { FieldColour, FormField } from '../bridge/forms';
import type { PageView } from '../viewer/layers';
import { clearSelection } from '../viewer/page-tool';
import { type Rect, overlaps, putAt } from '../viewer/places';
import { newElement } from '../widgets/element';
import { type PlacedField, holdsValue, nameOf } from './fields';
import type { Filling } from './filling';
import { text } from './texts';

const colourOf = (colour: FieldColour | null) =>
  colour ? `rgb(${colour.map((part) => Math.round(Math.min(Math.max(part, 0), 1) * 255)).join(' ')})` : '#000';

/** In pixels: they are broken to stand beside a field if there is that much room. */
const narrowestWords = 150;

const alignments = ['left', 'center', 'right'] as const;

/** The place of a field on its page, with the control in it the way its text is turned. */
export class FieldBox<Control extends HTMLElement = HTMLElement> {
  /** The one whose message is read: several would cover each other, and other fields. */
  static #speaking?: FieldBox;
  readonly element = newElement('div', { className: 'form-field' });
  /** Stands in for that of the page where the field is in use, or covers it. */
  picture?: HTMLElement;
  #stopCovering?: () => void;
  #refusal?: string;
  #shortcoming?: string;
  #message?: HTMLElement;

  constructor(
    readonly view: PageView,
    readonly filling: Filling,
    public placed: PlacedField,
    readonly control: Control,
  ) {
    this.element.append(control);
    control.addEventListener('focus', () => {
      this.showPicture();
      clearSelection();
      this.#showMessage();
    });
    control.addEventListener('blur', () => {
      // By then it covers the page if it has to.
      queueMicrotask(() => this.showPicture());
      this.#showMessage();
    });
    control.addEventListener('pointerenter', () => this.#refusal !== undefined && this.#showMessage());
  }

  get key() {
    return this.placed.key;
  }

  /** Can be read, and nothing else. */
  get isFixed() {
    const { readOnly, kind } = this.placed.field;
    return readOnly || (this.filling.obstacle !== undefined && kind !== 'signature');
  }

  get isInUse() {
    return document.activeElement === this.control;
  }

  focus() {
    this.control.focus({ preventScroll: true });
  }

  click() {
    this.control.click();
  }

  follow(placed: PlacedField) {
    this.placed = placed;
    this.#place();
    this.element.classList.toggle('read-only', this.isFixed);
    // What it says can be selected and copied, and a locked field tells why it is. Others have no use for clicks.
    this.element.inert = this.isFixed && !placed.field.readOnly && isWordless(placed.field);
    this.control.tabIndex = this.isFixed ? -1 : 0;
  }

  #place() {
    const { rect, field } = this.placed;
    const { element, control } = this;
    putAt(element, rect);
    control.style.textAlign = alignments[field.alignment];
    element.style.setProperty('--ink', colourOf(field.textColor));
    element.classList.toggle('required', field.required);
    element.title = field.tooltip ?? '';
    element.dataset.field = field.fieldName;
    control.ariaLabel = nameOf(field);
    control.toggleAttribute('required', field.required);
    // It is no mistake that it is still empty.
    if (field.required) control.ariaInvalid ??= 'false';
  }

  /** Why it did not take what was typed, or what cannot be seen of its value. */
  tell(refusal: string | undefined, shortcoming: string | undefined) {
    if (refusal === this.#refusal && shortcoming === this.#shortcoming) return;
    this.#refusal = refusal;
    this.#shortcoming = shortcoming;
    this.control.ariaInvalid = String(refusal !== undefined);
    this.element.classList.toggle('refused', refusal !== undefined);
    this.element.classList.toggle('falls-short', shortcoming !== undefined);
    this.#showMessage();
  }

  /** One that can't be filled in never has its own: what was signed is the page's, whatever value stands behind it. */
  showPicture() {
    const isNeeded = this.isInUse || this.element.classList.contains('covers');
    if (this.picture) this.picture.hidden = this.isFixed || !isNeeded;
  }

  /** Why it can't be filled in though others can. */
  get #lock() {
    const { readOnly, calculated } = this.placed.field;
    if (!readOnly || this.filling.obstacle !== undefined) return undefined;
    if (calculated) return text().isCalculated;
    return this.filling.fields.listing.peek()?.isLeftOpen ? text().isLockedBySigners : text().isLocked;
  }

  #showMessage() {
    this.#message?.remove();
    this.#message = undefined;
    // The value is in the document: words that stayed would cover other fields for good.
    const reason = this.#refusal ?? (this.isInUse ? (this.#shortcoming ?? this.#lock) : undefined);
    if (reason === undefined) return;
    const former = FieldBox.#speaking;
    if (former && former !== this) former.#message?.remove();
    FieldBox.#speaking = this;
    const className = this.#refusal ? 'field-message field-refusal' : 'field-message';
    const words = newElement('p', { className, role: 'alert', textContent: failureText(reason) });
    this.#message = words;
    words.ariaLabel = `${nameOf(this.placed.field)}: ${words.textContent}`;
    this.view.above.append(words);
    this.#putBeside(words);
  }

  /** Where all of it can be read, and covers no other field if that can be. */
  #putBeside(words: HTMLElement) {
    const { view, filling, placed } = this;
    const field = placed.rect;
    const right = field.x + field.width;
    const room = Math.floor((1 - right) * view.element.offsetWidth);
    if (room > narrowestWords) words.style.maxWidth = `min(300px, ${room}px)`;
    const width = words.offsetWidth / view.element.offsetWidth;
    const height = words.offsetHeight / view.element.offsetHeight;
    const inColumn = (y: number) => [field.x, right - width, (1 - width) / 2].map((x) => ({ x, y, width, height }));
    const places = [
      // Above it at first, as people have gone on to what is below.
      ...inColumn(field.y - height),
      { x: right, y: field.y + (field.height - height) / 2, width, height },
      ...inColumn(field.y + field.height),
    ].filter(({ x, y }) => x >= 0 && y >= 0 && x + width <= 1 && y + height <= 1);
    const others = filling.fields.onPage(view.page.peek()).filter(({ key }) => key !== placed.key);
    const isFree = (place: Rect) => !others.some(({ rect }) => overlaps(rect, place));
    const { x, y } = places.find(isFree) ?? places[0] ?? field;
    words.style.left = `${x * 100}%`;
    words.style.top = `${y * 100}%`;
  }

  /** Stands in for the picture until that shows what has come of this work. */
  async coverUntil(work: Promise<unknown>) {
    const { view, filling, element } = this;
    this.#stopCovering?.();
    let isLast = true;
    this.#stopCovering = () => (isLast = false);
    element.classList.add('covers');
    this.showPicture();
    await work;
    if (!isLast) return;
    const stop = effect(() => {
      const isDrawn = view.drawn.value === view.page.value.look && !filling.typed(this.key);
      element.classList.toggle('covers', !isDrawn);
      this.showPicture();
      if (isDrawn) queueMicrotask(() => stop());
    });
    this.#stopCovering = stop;
  }

  close() {
    this.#stopCovering?.();
    this.#message?.remove();
    this.picture?.remove();
    this.element.remove();
  }
}

const isWordless = (field: FormField) =>
  holdsValue(field) && (!field.value || ['checkbox', 'radioButton'].includes(field.kind));
