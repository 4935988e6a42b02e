import type { FieldPatch } from '../bridge/forms';
import type { PageView } from '../viewer/layers';
import { newElement } from '../widgets/element';
import { DrawnWords } from './drawn-words';
import { FieldBox } from './field-box';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { OptionList } from './option-list';
import { handleProgramKeys } from './program-keys';

/** A list that opens. Some take words of their own, too. */
export class ChoiceControl extends FieldBox<HTMLInputElement> {
  #words = new DrawnWords(this, () => this.control.value);
  #list?: OptionList;
  #closing?: AbortController;
  /** Not part of the document yet when the list was opened. */
  #former?: FieldPatch;

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const input = newElement('input', {
      role: 'combobox',
      ariaHasPopup: 'listbox',
      ariaExpanded: 'false',
      autocomplete: 'off',
      spellcheck: false,
    });
    super(view, filling, placed, input);
    this.element.classList.add('choice');
    input.addEventListener('click', () => (this.#closing ? this.#close() : this.#open()));
    input.addEventListener('keydown', (event) => this.#pressed(event));
    input.addEventListener('input', () => this.#typed());
    input.addEventListener('blur', () => this.#left());
  }

  override focus() {
    super.focus();
    if (!this.control.readOnly) this.control.select();
  }

  override follow(placed: PlacedField) {
    super.follow(placed);
    this.control.readOnly = this.isFixed || !placed.field.editableCombo;
    const isChosenFrom = this.#closing || (this.isInUse && this.filling.typed(this.key));
    if (isChosenFrom || this.filling.isUnderWay(placed)) return;
    // Its options may be others by now.
    this.#list = undefined;
    this.#show();
  }

  #labelOf(patch: FieldPatch | undefined) {
    const { options, selected, value } = this.placed.field;
    if (patch?.kind === 'text') return patch.value;
    const index = patch?.kind === 'selection' ? patch.indices[0] : selected?.[0];
    return (index !== undefined && options?.[index]?.label) || (patch ? '' : (value ?? ''));
  }

  #setWords(patch: FieldPatch | undefined) {
    const input = this.control;
    input.value = this.#labelOf(patch);
    const name = nameOf(this.placed.field);
    input.ariaLabel = input.readOnly && input.value ? `${name}: ${input.value}` : name;
  }

  #show() {
    const typed = this.filling.typed(this.key);
    this.#setWords(typed);
    // Where it is in use, the page's picture does not show what was taken back.
    if (typed || this.isInUse) this.#words.change();
    if (typed) void this.coverUntil(Promise.resolve());
  }

  get #options() {
    if (this.#list) return this.#list;
    const { options, selected } = this.placed.field;
    const labels = (options ?? []).map(({ label }) => label);
    const list = new OptionList(labels, false, (isPressed) => this.#chose(isPressed));
    const typed = this.filling.typed(this.key);
    list.chosen = typed?.kind === 'selection' ? typed.indices : (selected ?? []);
    list.element.className = 'menu field-options';
    list.element.popover = 'manual';
    // The field keeps the focus.
    list.element.addEventListener('mousedown', (event) => event.preventDefault());
    return (this.#list = list);
  }

  #open() {
    if (this.isFixed || this.#closing) return;
    this.#former = this.filling.typed(this.key);
    const { element } = this.#options;
    const { scroller } = this.view.viewer;
    this.view.above.append(element);
    element.showPopover();
    const field = this.element.getBoundingClientRect();
    element.style.minWidth = `${field.width}px`;
    const isBelow = innerHeight - field.bottom > Math.min(element.offsetHeight, field.top);
    const room = (isBelow ? innerHeight - field.bottom : field.top) - 12;
    element.style.maxHeight = `${Math.min(room, 320)}px`;
    const top = isBelow ? field.bottom + 2 : field.top - element.offsetHeight - 2;
    element.style.top = `${top}px`;
    element.style.left = `${Math.max(Math.min(field.left, innerWidth - element.offsetWidth - 8), 8)}px`;
    this.#options.scrollToActive();
    this.control.ariaExpanded = 'true';
    this.control.setAttribute('aria-controls', element.id);
    this.#closing = new AbortController();
    scroller.addEventListener('scroll', () => this.#close(), { signal: this.#closing.signal });
  }

  #close() {
    this.#closing?.abort();
    this.#closing = undefined;
    this.#list?.element.remove();
    this.control.ariaExpanded = 'false';
  }

  #chose(isPressed: boolean) {
    const { filling, key, placed } = this;
    const list = this.#options;
    const isStored = list.chosen[0] === placed.field.selected?.[0];
    if (isStored && !filling.isUnderWay(placed)) filling.giveUp(key);
    else filling.type(key, { kind: 'selection', indices: list.chosen });
    this.#setWords(filling.typed(key));
    // Of an open list, screen readers tell the option by themselves.
    if (!this.#closing) void window.orvan.shell.say(this.control.value);
    this.control.setAttribute('aria-activedescendant', list.activeId);
    this.#words.change();
    if (!isPressed) return;
    this.#close();
    void filling.leave(key);
  }

  #typed() {
    const { filling, key } = this;
    filling.type(key, { kind: 'text', value: this.control.value });
    this.#words.change();
  }

  #pressed(event: KeyboardEvent) {
    const { filling, key, placed } = this;
    if (event.ctrlKey) this.#close();
    if (handleProgramKeys(this, event) || this.isFixed) return;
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
    this.#close();
    if (!this.filling.typed(this.key)) return this.follow(this.placed);
    void this.coverUntil(this.filling.leave(this.key));
  }
}
