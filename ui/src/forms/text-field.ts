import type { PageView } from '../viewer/layers';
import { FieldBox, points } from './field-box';
import {
  firstLineDown,
  fontOf,
  lineHeightOf,
  paragraphSizes,
  singleLineIn,
  smallestSize,
} from './field-font';
import type { PlacedField } from './fields';
import type { Filling } from './filling';
import { handleProgramKeys } from './program-keys';

/** Files have all three kinds of line ends. */
const typedLines = (value: string | null) => (value ?? '').replace(/\r\n?/g, '\n');

/** Text that people type where it will stand. */
export class TextControl {
  readonly box;
  #input;

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const { multiline, password } = placed.field;
    const input = document.createElement(multiline ? 'textarea' : 'input');
    if (input instanceof HTMLInputElement) input.type = password ? 'password' : 'text';
    input.autocomplete = 'off';
    input.spellcheck = false;
    this.#input = input;
    this.box = new FieldBox(view, filling, placed, input);
    input.addEventListener('input', () => this.#typed());
    input.addEventListener('keydown', (event) => this.#pressed(event as KeyboardEvent));
    input.addEventListener('focus', () => this.#fit());
    input.addEventListener('blur', () => this.#left());
  }

  focus() {
    this.#input.focus({ preventScroll: true });
    this.#input.select();
  }

  follow(placed: PlacedField) {
    const { box } = this;
    box.follow(placed);
    // Not cut off at its `maxLen`: people would not see what is lost.
    this.#input.readOnly = box.isFixed;
    // Nothing that arrives touches what people have typed; a new total shows also where they are.
    if (box.filling.isUnderWay(box.key)) return;
    if (!box.isInUse) this.#show();
    else if (!box.filling.typed(box.key)) this.#renew();
  }

  #renew() {
    const input = this.#input;
    if (input.value === this.#stored) return;
    const isSelected = input.selectionStart === 0 && input.selectionEnd === input.value.length;
    input.value = this.#stored;
    if (isSelected) input.select();
    this.#fit();
  }

  get #stored() {
    return typedLines(this.box.placed.field.value);
  }

  #show() {
    const typed = this.box.filling.typed(this.box.key);
    const words = typed?.kind === 'text' ? typed.value : this.#stored;
    if (this.#input.value !== words) this.#input.value = words;
    if (!typed) return;
    this.#fit();
    void this.box.coverUntil(Promise.resolve());
  }

  #typed() {
    const { filling, key } = this.box;
    const { value } = this.#input;
    if (value === this.#stored && !filling.isUnderWay(key)) filling.giveUp(key);
    else filling.type(key, { kind: 'text', value });
    this.#fit();
  }

  #pressed(event: KeyboardEvent) {
    const { filling, key, placed } = this.box;
    if (event.isComposing || handleProgramKeys(this.box, event)) return;
    const isAccepted = event.key === 'Enter' && !placed.field.multiline;
    // Otherwise Escape leaves the field, which keeps what was typed.
    const isGivenUp = event.key === 'Escape' && filling.refusals.peek().has(key);
    if (!isAccepted && !isGivenUp) return;
    event.preventDefault();
    if (isAccepted) return void filling.leave(key);
    filling.giveUp(key);
    this.#input.value = this.#stored;
    this.#fit();
    this.#input.select();
  }

  #left() {
    const { box } = this;
    this.#input.scrollLeft = 0;
    if (!box.filling.typed(box.key)) return this.#show();
    void box.coverUntil(box.filling.leave(box.key));
  }

  /** As large, and in the same place, as the words will be drawn. */
  #fit() {
    const { border, field } = this.box.placed;
    const { value } = this.#input;
    const air = Math.max(border, 1);
    const cells = field.comb && field.maxLen ? Math.max(field.maxLen, value.length) : null;
    this.#input.classList.toggle('in-cells', cells !== null);
    if (this.#input instanceof HTMLTextAreaElement) this.#setLines(this.#input, air);
    else if (cells) this.#setCells(cells);
    else this.box.setLine(value, air);
  }

  #setLines(input: HTMLTextAreaElement, air: number) {
    const { box } = this;
    const { field, typeface } = box.placed;
    const { style } = input;
    const lineHeight = lineHeightOf(typeface);
    box.write(input.value);
    box.size();
    style.padding = points(air);
    style.lineHeight = String(lineHeight);
    const { clientHeight } = input;
    const first = firstLineDown(input.value, typeface);
    for (const size of paragraphSizes(field)) {
      style.fontSize = points(size);
      // Letters of a stated size may reach into the air below.
      const letters = typeface.ascent - typeface.descent;
      const reach = field.fontSizePt ? (air + (lineHeight - letters) * size) / box.height : 0;
      if (input.scrollHeight > clientHeight * (1 + reach) && size > smallestSize) continue;
      box.size({ above: Math.max(-first * size, 0) });
      style.paddingTop = points(air + Math.max(first * size, 0));
      break;
    }
  }

  #setCells(cells: number) {
    const { box } = this;
    const { field, typeface } = box.placed;
    const { value } = this.#input;
    const { style } = this.#input;
    const cell = box.width / cells;
    const { size, down } = singleLineIn({ width: cell, height: box.height }, value, field, typeface, true);
    // Letters of one width can be typed one into each cell.
    style.fontFamily = 'monospace';
    style.fontSize = points(Math.min(size, cell * 1.6));
    style.setProperty('--cell', points(cell));
    style.letterSpacing = `calc(${points(cell)} - 1ch)`;
    // Room for the caret behind the last one: it would push the others away.
    box.size({ right: cell, above: size - down, below: size + down });
    style.paddingLeft = `calc((${points(cell)} - 1ch) / 2)`;
    box.words?.showInCells(fontOf(typeface, value).family, points(size));
  }
}
