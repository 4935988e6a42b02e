import type { PageView } from '../viewer/layers';
import { DrawnWords, points, turn } from './drawn-words';
import { FieldBox } from './field-box';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { OptionList } from './option-list';
import { handleProgramKeys } from './program-keys';

/** In milliseconds: arrows that follow each other so closely lead to one choice. */
const choosingPause = 400;

/**
 * A list in the page. The page's picture shows its options; while they are scrolled or chosen, the control
 * does.
 */
export class ListControl {
  readonly box;
  #ground = document.createElement('div');
  #list?: OptionList;
  #pause?: ReturnType<typeof setTimeout>;

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const ground = this.#ground;
    ground.className = 'field-list';
    ground.role = 'listbox';
    ground.ariaMultiSelectable = String(placed.field.multiSelect);
    this.box = new FieldBox(view, filling, placed, ground);
    new DrawnWords(this.box, () => '');
    ground.addEventListener('focus', () => this.#open());
    ground.addEventListener('pointerdown', (event) => this.#pressed(event), { capture: true });
    ground.addEventListener('keydown', (event) => this.#typed(event));
    ground.addEventListener('blur', () => this.#takeOver());
  }

  focus() {
    this.#ground.focus({ preventScroll: true });
  }

  follow(placed: PlacedField) {
    this.box.follow(placed);
    const { options, selected, required, rows } = placed.field;
    turn(this.box, rows!.quarterTurns);
    this.#ground.ariaReadOnly = String(this.box.isFixed);
    this.#ground.ariaRequired = String(required);
    const chosen = (selected ?? []).map((index) => options?.[index]?.label ?? '').join(', ');
    this.#ground.ariaLabel = [nameOf(placed.field), chosen].filter(Boolean).join(': ');
  }

  /** The option that the picture shows under the pointer is the one that is meant. */
  #pressed(event: PointerEvent) {
    if (this.box.isFixed || this.#list) return;
    event.preventDefault();
    event.stopPropagation();
    const down = event.offsetY;
    this.focus();
    const { element } = this.#list!;
    const index = Math.floor((element.scrollTop + down - element.offsetTop) / this.#rowHeight);
    if (element.children[index]) this.#list!.press(index, event);
  }

  #open() {
    if (this.#list || this.box.isFixed) return;
    const { field } = this.box.placed;
    const list = new OptionList(
      (field.options ?? []).map(({ label }) => label),
      field.multiSelect,
      (isPressed) => this.#changed(isPressed),
    );
    this.#list = list;
    list.element.role = 'presentation';
    const { element } = list;
    const { first, size, height, top } = field.rows!;
    element.style.fontSize = points(size);
    element.style.top = points(top);
    element.style.setProperty('--row', points(height));
    this.#ground.replaceChildren(element);
    const typed = this.box.filling.typed(this.box.key);
    const { indices, first: begin = first } = typed?.kind === 'selection' ? typed : { indices: field.selected ?? [] };
    list.chosen = indices;
    this.#ground.setAttribute('aria-activedescendant', list.activeId);
    // The last rows begin at the top, too: the picture cuts none there.
    const room = element.clientHeight / this.#rowHeight;
    const whole = Math.max(Math.floor(room + 0.1), 1);
    element.style.paddingBottom = `${Math.max(room - whole, 0) * this.#rowHeight}px`;
    element.scrollTop = Math.round(begin * this.#rowHeight);
    element.addEventListener('scroll', () => this.#showOptions());
    this.#showOptions();
  }

  #showOptions() {
    const { element, filling, key, placed } = this.box;
    const scrolled = this.#list!.element.scrollTop / this.#rowHeight - placed.field.rows!.first;
    const isOther = element.classList.contains('covers') || filling.typed(key) !== undefined;
    element.classList.toggle('is-drawn', !isOther && Math.abs(scrolled) < 0.1);
    this.box.showPicture();
  }

  /** In pixels. */
  get #rowHeight() {
    const { view, placed } = this.box;
    return (placed.field.rows!.height * view.element.offsetWidth) / placed.page.width;
  }

  #changed(isPressed: boolean) {
    const { filling, key } = this.box;
    const { element, chosen } = this.#list!;
    // The web view scrolls by whole pixels, which are much of a row in a small page.
    const first = Math.ceil((element.scrollTop - 1) / this.#rowHeight - 0.1);
    element.scrollTop = Math.round(first * this.#rowHeight);
    filling.type(key, { kind: 'selection', indices: chosen, first });
    this.#ground.setAttribute('aria-activedescendant', this.#list!.activeId);
    this.#showOptions();
    clearTimeout(this.#pause);
    if (isPressed) this.#takeOver();
    else this.#pause = setTimeout(() => this.#takeOver(), choosingPause);
  }

  #typed(event: KeyboardEvent) {
    const { filling, key, placed } = this.box;
    if (handleProgramKeys(this.box, event) || !this.#list) return;
    if (event.key === 'Enter') this.#takeOver();
    else if (event.key === 'Escape' && filling.typed(key)) {
      filling.giveUp(key);
      this.#list.chosen = placed.field.selected ?? [];
    } else if (!this.#list.handle(event)) return;
    event.preventDefault();
  }

  #takeOver() {
    clearTimeout(this.#pause);
    const { box } = this;
    const list = this.#list;
    void box.coverUntil(box.filling.leave(box.key), () => {
      if (!list || list !== this.#list) return;
      if (box.isInUse) return this.#showOptions();
      this.#ground.replaceChildren();
      this.#list = undefined;
    });
  }
}
