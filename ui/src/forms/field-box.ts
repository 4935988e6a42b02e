import { effect } from '@preact/signals';
import { failureText } from '../bridge/failure-text';
import type { FormField } from '../bridge/forms';
import type { PageView } from '../viewer/layers';
import { paperColour } from '../viewer/paper-colour';
import { clearSelection } from '../viewer/page-tool';
import { putAt } from '../viewer/places';
import { type PlacedField, holdsValue, nameOf } from './fields';
import type { Filling } from './filling';
import { colourOf, fontOf, singleLineIn } from './field-font';
import { TypedWords } from './typed-words';

/** In points of the page. */
export const points = (count: number) => `calc(${count} * var(--point))`;

const alignments = ['left', 'center', 'right'] as const;

/** The place of a field on its page, with the control in it the way its text is turned. */
export class FieldBox {
  /** The one whose message is read: several would cover each other, and other fields. */
  static #speaking?: FieldBox;
  readonly element = document.createElement('div');
  placed: PlacedField;
  /** Of the control, in points. */
  width = 0;
  height = 0;
  /** Of a single line that can be read. */
  readonly words?: TypedWords;
  #stopCovering?: () => void;
  #refusal?: string;
  #shortcoming?: string;
  #message?: HTMLElement;

  constructor(
    readonly view: PageView,
    readonly filling: Filling,
    placed: PlacedField,
    readonly control: HTMLElement,
  ) {
    this.placed = placed;
    this.element.className = 'form-field';
    this.element.append(control);
    if (control instanceof HTMLInputElement && control.type === 'text') {
      this.words = new TypedWords(control);
      this.element.append(this.words.element);
    }
    control.addEventListener('focus', () => {
      clearSelection();
      this.#matchGround();
      this.#showMessage();
    });
    control.addEventListener('blur', () => this.#showMessage());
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

  follow(placed: PlacedField) {
    const isSame = this.width > 0 && isAlike(placed, this.placed);
    this.placed = placed;
    if (!isSame) this.#place();
    this.element.classList.toggle('read-only', this.isFixed);
    this.element.classList.toggle('is-blank', !placed.field.value && !placed.field.calculated);
    // What it says can be selected and copied. Without words it has no use for clicks and keys.
    this.element.inert = this.isFixed && isWordless(placed.field);
    this.control.tabIndex = this.isFixed ? -1 : 0;
  }

  #place() {
    const { rect, page, quarterTurns, border, field } = this.placed;
    const { element, control } = this;
    putAt(element, rect);
    const [across, down] = [rect.width * page.width, rect.height * page.height];
    const [width, height] = quarterTurns % 2 ? [down, across] : [across, down];
    this.width = Math.max(width - 2 * border, 1);
    this.height = Math.max(height - 2 * border, 1);
    this.size();

    this.write(field.value ?? '');
    control.style.textAlign = alignments[field.alignment];
    element.style.setProperty('--ink', colourOf(field.textColor, '#000'));
    element.style.setProperty('--ground', colourOf(field.fillColor, '#fff'));
    element.style.setProperty('--line', colourOf(field.borderColor, 'transparent'));
    element.classList.toggle('required', field.required);
    element.classList.toggle('frameless', this.words !== undefined && !field.borderColor);
    element.title = field.tooltip ?? '';
    element.dataset.field = field.fieldName;
    control.ariaLabel = nameOf(field);
    control.toggleAttribute('required', field.required);
    // It is no mistake that it is still empty.
    if (field.required) control.ariaInvalid ??= 'false';
  }

  /** Many fields have none of their own, but stand on a colour of the page. */
  #matchGround() {
    const { field, rect } = this.placed;
    if (field.fillColor || this.element.classList.contains('covers')) return;
    this.element.style.setProperty('--ground', paperColour(this.element, rect));
  }

  /** Reaching so many points beyond the field, out of sight: that moves the text in it. */
  size({ right = 0, above = 0, below = 0 } = {}) {
    const { style } = this.control;
    style.width = points(this.width + right);
    style.height = points(this.height + above + below);
    style.clipPath = `inset(${points(above)} ${points(right)} ${points(below)} 0)`;
    const turn = `rotate(${this.placed.quarterTurns * 90}deg)`;
    style.transform = `translate(-50%, -50%) ${turn} translate(${points(right / 2)}, ${points((below - above) / 2)})`;
  }

  /** Sets a single line as it will be drawn. */
  setLine(words: string, air: number) {
    const { placed, width, height } = this;
    const room = { width: width - 2 * air, height };
    const { size, down } = singleLineIn(room, words, placed.field, placed.typeface);
    this.write(words);
    this.control.style.paddingInline = points(air);
    this.control.style.fontSize = points(size);
    const around = Math.abs(down) + size;
    this.size({ above: around - down, below: around + down });
    this.words?.show();
  }

  /** In the font that these words will have. */
  write(words: string) {
    const { family, weight, style } = fontOf(this.placed.typeface, words);
    this.control.style.fontFamily = family;
    this.control.style.fontWeight = String(weight);
    this.control.style.fontStyle = style;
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

  #showMessage() {
    this.#message?.remove();
    this.#message = undefined;
    // The value is in the document: words that stayed would cover other fields for good.
    const reason = this.#refusal ?? (this.isInUse ? this.#shortcoming : undefined);
    if (reason === undefined) return;
    const former = FieldBox.#speaking;
    if (former && former !== this) former.#message?.remove();
    FieldBox.#speaking = this;
    const words = (this.#message = document.createElement('p'));
    words.className = this.#refusal ? 'field-message field-refusal' : 'field-message';
    words.role = 'alert';
    words.textContent = failureText(reason);
    words.ariaLabel = `${nameOf(this.placed.field)}: ${words.textContent}`;
    const { x, y, width, height } = this.placed.rect;
    // Above it, as people have gone on to what is below.
    if (y > 0.05) words.style.bottom = `${(1 - y) * 100}%`;
    else words.style.top = `${(y + height) * 100}%`;
    if (x + width / 2 > 0.5) words.style.right = `${(1 - x - width) * 100}%`;
    else words.style.left = `${x * 100}%`;
    this.view.above.append(words);
  }

  /** Stands in for the picture until that shows what has come of this work. */
  async coverUntil(work: Promise<unknown>, uncovered?: () => void) {
    const { view, filling, element } = this;
    this.#stopCovering?.();
    let isLast = true;
    this.#stopCovering = () => (isLast = false);
    element.classList.add('covers');
    await work;
    if (!isLast) return;
    const stop = effect(() => {
      const isDrawn = view.drawn.value === view.page.value.look && !filling.typed(this.key);
      element.classList.toggle('covers', !isDrawn);
      if (!isDrawn) return;
      uncovered?.();
      queueMicrotask(() => stop());
    });
    this.#stopCovering = stop;
  }

  close() {
    this.#stopCovering?.();
    this.#message?.remove();
    this.element.remove();
  }
}

const isWordless = (field: FormField) =>
  holdsValue(field) && (!field.value || ['checkbox', 'radioButton'].includes(field.kind));

function isAlike(a: PlacedField, b: PlacedField) {
  const look = ({ rect, page, quarterTurns, border, typeface, field }: PlacedField) => {
    const { fontSizePt, alignment, required, readOnly, tooltip } = field;
    const colours = [field.textColor, field.fillColor, field.borderColor];
    const styles = [typeface, fontSizePt, alignment, colours, required, readOnly, tooltip];
    return JSON.stringify([rect, page.width, page.height, quarterTurns, border, styles]);
  };
  return look(a) === look(b);
}
