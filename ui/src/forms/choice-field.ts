import type { FieldPatch } from '../bridge/forms';
import type { PageView } from '../viewer/layers';
import { DrawnWords } from './drawn-words';
import { FieldBox } from './field-box';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { OptionList } from './option-list';
import { handleProgramKeys } from './program-keys';

/** A list that opens. Some take words of their own, too. */
export class ChoiceControl {
  readonly box;
  #input = document.createElement('input');
  #words;
  #list?: OptionList;
  #closing?: AbortController;
  /** Not part of the document yet when the list was opened. */
  #former?: FieldPatch;

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const input = this.#input;
    input.role = 'combobox';
    input.ariaHasPopup = 'listbox';
    input.ariaExpanded = 'false';
    input.autocomplete = 'off';
    input.spellcheck = false;
    this.box = new FieldBox(view, filling, placed, input);
    this.#words = new DrawnWords(this.box, () => input.value);
    this.box.element.classList.add('choice');
    input.addEventListener('click', () => (this.#closing ? this.#close() : this.#open()));
    input.addEventListener('keydown', (event) => this.#pressed(event));
    input.addEventListener('input', () => this.#typed());
    input.addEventListener('blur', () => this.#left());
  }

  focus() {
    this.#input.focus({ preventScroll: true });
    if (!this.#input.readOnly) this.#input.select();
  }

  follow(placed: PlacedField) {
    const { box } = this;
    box.follow(placed);
    this.#input.readOnly = this.box.isFixed || !placed.field.editableCombo;
    if (box.isInUse || box.filling.isUnderWay(placed)) return;
    // Its options may be others by now.
    this.#list = undefined;
    this.#show();
  }

  #labelOf(patch: FieldPatch | undefined) {
    const { options, selected, value } = this.box.placed.field;
    if (patch?.kind === 'text') return patch.value;
    const index = patch?.kind === 'selection' ? patch.indices[0] : selected?.[0];
    return (index !== undefined && options?.[index]?.label) || (patch ? '' : (value ?? ''));
  }

  #setWords(patch: FieldPatch | undefined) {
    const input = this.#input;
    input.value = this.#labelOf(patch);
    const name = nameOf(this.box.placed.field);
    input.ariaLabel = input.readOnly && input.value ? `${name}: ${input.value}` : name;
  }

  #show() {
    const typed = this.box.filling.typed(this.box.key);
    this.#setWords(typed);
    if (!typed) return;
    this.#words.change();
    void this.box.coverUntil(Promise.resolve());
  }

  get #options() {
    if (this.#list) return this.#list;
    const { options, selected } = this.box.placed.field;
    const labels = (options ?? []).map(({ label }) => label);
    const list = new OptionList(labels, false, (isPressed) => this.#chose(isPressed));
    const typed = this.box.filling.typed(this.box.key);
    list.chosen = typed?.kind === 'selection' ? typed.indices : (selected ?? []);
    list.element.className = 'menu field-options';
    list.element.popover = 'manual';
    // The field keeps the focus.
    list.element.addEventListener('mousedown', (event) => event.preventDefault());
    return (this.#list = list);
  }

  #open() {
    if (this.box.isFixed || this.#closing) return;
    this.#former = this.box.filling.typed(this.box.key);
    const { element } = this.#options;
    const { scroller } = this.box.view.viewer;
    this.box.view.above.append(element);
    element.showPopover();
    const field = this.box.element.getBoundingClientRect();
    element.style.minWidth = `${field.width}px`;
    const isBelow = innerHeight - field.bottom > Math.min(element.offsetHeight, field.top);
    const room = (isBelow ? innerHeight - field.bottom : field.top) - 12;
    element.style.maxHeight = `${Math.min(room, 320)}px`;
    const top = isBelow ? field.bottom + 2 : field.top - element.offsetHeight - 2;
    element.style.top = `${top}px`;
    element.style.left = `${Math.max(Math.min(field.left, innerWidth - element.offsetWidth - 8), 8)}px`;
    this.#options.scrollToActive();
    this.#input.ariaExpanded = 'true';
    this.#input.setAttribute('aria-controls', element.id);
    this.#closing = new AbortController();
    scroller.addEventListener('scroll', () => this.#close(), { signal: this.#closing.signal });
  }

  #close() {
    this.#closing?.abort();
    this.#closing = undefined;
    this.#list?.element.remove();
    this.#input.ariaExpanded = 'false';
  }

  #chose(isPressed: boolean) {
    const { filling, key, placed } = this.box;
    const list = this.#options;
    const isStored = list.chosen[0] === placed.field.selected?.[0];
    if (isStored && !filling.isUnderWay(placed)) filling.giveUp(key);
    else filling.type(key, { kind: 'selection', indices: list.chosen });
    this.#setWords(filling.typed(key));
    // Of an open list, screen readers tell the option by themselves.
    if (!this.#closing) void window.orvan.shell.say(this.#input.value);
    this.#input.setAttribute('aria-activedescendant', list.activeId);
    this.#words.change();
    if (!isPressed) return;
    this.#close();
    void filling.leave(key);
  }

  #typed() {
    const { filling, key } = this.box;
    filling.type(key, { kind: 'text', value: this.#input.value });
    this.#words.change();
  }

  #pressed(event: KeyboardEvent) {
    const { filling, key, placed } = this.box;
    if (handleProgramKeys(this.box, event) || this.box.isFixed) return;
    // Also where the focus takes a moment to go.
    if (event.code === 'Tab') return this.#close();
    // In one that takes words, letters are letters.
    const isWriting = placed.field.editableCombo && !/^(Arrow(Up|Down)|Page)/.test(event.key);
    // Down leads from typed words to the option that begins with them.
    const isLed = () => {
      const typed = filling.typed(key);
      return event.key === 'ArrowDown' && typed?.kind === 'text' && this.#options.lead(typed.value);
    };
    if (event.altKey && event.key === 'ArrowDown') this.#open();
    else if (event.altKey && event.key === 'ArrowUp') this.#close();
    else if (event.key === 'Enter') {
      this.#close();
      void filling.leave(key);
    } else if (event.key === 'Escape' && this.#closing) {
      // As in any menu, nothing is chosen then.
      this.#close();
      if (this.#former) filling.type(key, this.#former);
      else filling.giveUp(key);
      this.#list = undefined;
      this.#show();
    } else if (!isLed() && (isWriting || !this.#options.handle(event))) return;
    event.preventDefault();
  }

  #left() {
    const { box } = this;
    this.#close();
    if (!box.filling.typed(box.key)) return this.follow(box.placed);
    void box.coverUntil(box.filling.leave(box.key));
  }
}
