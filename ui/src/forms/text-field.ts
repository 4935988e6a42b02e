import type { PageView } from '../viewer/layers';
import { newElement } from '../widgets/element';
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
export class TextControl extends FieldBox<HTMLInputElement | HTMLTextAreaElement> {
  #words = new DrawnWords(this, () => this.control.value);

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const { multiline, password } = placed.field;
    const plain = { autocomplete: 'off', spellcheck: false } as const;
    const type = password ? 'password' : 'text';
    const input = multiline ? newElement('textarea', plain) : newElement('input', { ...plain, type });
    super(view, filling, placed, input);
    input.addEventListener('input', () => this.#typed());
    input.addEventListener('keydown', (event) => this.#pressed(event as KeyboardEvent));
    input.addEventListener('blur', () => this.#left());
  }

  override focus() {
    super.focus();
    this.control.select();
  }

  override follow(placed: PlacedField) {
    super.follow(placed);
    // Not cut off at its `maxLen`: people would not see what is lost.
    this.control.readOnly = this.isFixed;
    // Nothing that arrives touches what people have typed; a new total shows also where they are.
    if (this.filling.isUnderWay(placed)) return;
    if (!this.isInUse) this.#show();
    else if (!this.filling.typed(this.key)) this.#renew();
  }

  #renew() {
    const input = this.control;
    if (input.value === this.#stored) return;
    const isSelected = input.selectionStart === 0 && input.selectionEnd === input.value.length;
    this.#write(this.#stored);
    if (isSelected) input.select();
  }

  get #stored() {
    return typedLines(this.placed.field.value);
  }

  #show() {
    const typed = this.filling.typed(this.key);
    const words = typed?.kind === 'text' ? typed.value : this.#stored;
    if (this.control.value !== words) this.control.value = words;
    if (!typed) return;
    this.#words.change();
    void this.coverUntil(Promise.resolve());
  }

  #typed() {
    const { filling, key, placed } = this;
    const { value } = this.control;
    if (value === this.#stored && !filling.isUnderWay(placed)) filling.giveUp(key);
    else filling.type(key, { kind: 'text', value });
    this.#words.change();
  }

  #pressed(event: KeyboardEvent) {
    const { filling, key, placed } = this;
    if (event.isComposing || handleProgramKeys(this, event)) return;
    const isAccepted = event.key === 'Enter' && !placed.field.multiline;
    // Otherwise Escape leaves the field, which keeps what was typed.
    const isGivenUp = event.key === 'Escape' && filling.refusals.peek().has(key);
    if (!isAccepted && !isGivenUp) return;
    event.preventDefault();
    if (isAccepted) return void filling.leave(key);
    const refused = this.control.value;
    filling.giveUp(key);
    this.#write(this.#stored);
    this.control.select();
    const bringBack = () => {
      this.#write(refused);
      this.#typed();
      filling.enter(this.placed);
    };
    notify(text().isGivenUp, { label: text().bringBack, run: bringBack });
  }

  #write(words: string) {
    this.control.value = words;
    this.#words.change();
  }

  #left() {
    this.control.scrollLeft = 0;
    if (!this.filling.typed(this.key)) return this.#show();
    void this.coverUntil(this.filling.leave(this.key));
  }
}
