import type { PageView } from '../viewer/layers';
import { notify } from '../widgets/notices';
import { DrawnWords } from './drawn-words';
import { FieldBox } from './field-box';
import type { PlacedField } from './fields';
import type { Filling } from './filling';
import { handleProgramKeys } from './program-keys';
import { text } from './texts';

/** Files have all three kinds of line ends. */
const typedLines = (value: string | null) => (value ?? '').replace(/\r\n?/g, '\n');

/** Text that people type where it will stand. */
export class TextControl {
  readonly box;
  #input;
  #words;

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const { multiline, password } = placed.field;
    const input = document.createElement(multiline ? 'textarea' : 'input');
    if (input instanceof HTMLInputElement) input.type = password ? 'password' : 'text';
    input.autocomplete = 'off';
    input.spellcheck = false;
    this.#input = input;
    this.box = new FieldBox(view, filling, placed, input);
    this.#words = new DrawnWords(this.box, () => input.value);
    input.addEventListener('input', () => this.#typed());
    input.addEventListener('keydown', (event) => this.#pressed(event as KeyboardEvent));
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
    if (box.filling.isUnderWay(placed)) return;
    if (!box.isInUse) this.#show();
    else if (!box.filling.typed(box.key)) this.#renew();
  }

  #renew() {
    const input = this.#input;
    if (input.value === this.#stored) return;
    const isSelected = input.selectionStart === 0 && input.selectionEnd === input.value.length;
    this.#write(this.#stored);
    if (isSelected) input.select();
  }

  get #stored() {
    return typedLines(this.box.placed.field.value);
  }

  #show() {
    const typed = this.box.filling.typed(this.box.key);
    const words = typed?.kind === 'text' ? typed.value : this.#stored;
    if (this.#input.value !== words) this.#input.value = words;
    if (!typed) return;
    this.#words.change();
    void this.box.coverUntil(Promise.resolve());
  }

  #typed() {
    const { filling, key, placed } = this.box;
    const { value } = this.#input;
    if (value === this.#stored && !filling.isUnderWay(placed)) filling.giveUp(key);
    else filling.type(key, { kind: 'text', value });
    this.#words.change();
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
    const refused = this.#input.value;
    filling.giveUp(key);
    this.#write(this.#stored);
    this.#input.select();
    const bringBack = () => {
      this.#write(refused);
      this.#typed();
      filling.enter(this.box.placed);
    };
    notify(text().isGivenUp, { label: text().bringBack, run: bringBack });
  }

  #write(words: string) {
    this.#input.value = words;
    this.#words.change();
  }

  #left() {
    const { box } = this;
    this.#input.scrollLeft = 0;
    if (!box.filling.typed(box.key)) return this.#show();
    void box.coverUntil(box.filling.leave(box.key));
  }
}
