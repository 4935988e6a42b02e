import type { PageView } from '../viewer/layers';
import { newElement } from '../widgets/element';
import { points, turn } from './drawn-words';
import { FieldBox } from './field-box';
import { FieldPicture } from './field-picture';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { OptionList } from './option-list';
import { handleProgramKeys } from './program-keys';

/** In milliseconds: arrows that follow each other so closely lead to one choice. */
const choosingPause = 400;

/**
 * A list in the page. Its options are seen in pictures only, of whole rows: those of the control are there to be
 * scrolled, and told to screen readers.
 */
export class ListControl extends FieldBox {
  #picture = new FieldPicture(this, () => this.#seenChoice);
  #list?: OptionList;
  /** The option at the top of the picture that is seen. */
  #seen = 0;
  #pause?: ReturnType<typeof setTimeout>;

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const control = newElement('div', { className: 'field-list', role: 'listbox' });
    control.ariaMultiSelectable = String(placed.field.multiSelect);
    super(view, filling, placed, control);
    control.addEventListener('focus', () => this.#open());
    control.addEventListener('pointerdown', (event) => this.#pressed(event));
    control.addEventListener('keydown', (event) => this.#typed(event));
    control.addEventListener('blur', () => this.#takeOver());
  }

  override follow(placed: PlacedField) {
    super.follow(placed);
    const { options, selected, required, rows } = placed.field;
    turn(this, rows!.quarterTurns);
    this.control.ariaReadOnly = String(this.isFixed);
    this.control.ariaRequired = String(required);
    const chosen = (selected ?? []).map((index) => options?.[index]?.label ?? '').join(', ');
    this.control.ariaLabel = [nameOf(placed.field), chosen].filter(Boolean).join(': ');
    if (this.isInUse && !this.filling.typed(this.key) && !this.filling.isUnderWay(placed)) this.#show();
  }

  get #choice() {
    const indices = this.#list?.chosen ?? [];
    return { kind: 'selection', indices, first: this.#first } as const;
  }

  /** Drawn with a choice that is out of sight, the list would go back there. */
  get #seenChoice() {
    const { indices, first, kind } = this.#choice;
    const end = first + this.#wholeRows;
    return { kind, first, indices: indices.filter((index) => index >= first && index < end) } as const;
  }

  /** The option to which the list is scrolled. */
  get #first() {
    return Math.round((this.#list?.element.scrollTop ?? 0) / this.#rowHeight);
  }

  /** In pixels. */
  get #rowHeight() {
    const { view, placed } = this;
    return (placed.field.rows!.height * view.element.offsetWidth) / placed.page.width;
  }

  /** As many as the picture shows without cutting them. */
  get #wholeRows() {
    return Math.max(Math.floor(this.#list!.element.clientHeight / this.#rowHeight + 0.1), 1);
  }

  /** The option that the picture shows under the pointer is the one that is meant. */
  #pressed(event: PointerEvent) {
    if (this.isFixed || event.button !== 0) return;
    const { offsetX, offsetY } = event;
    const target = event.target as HTMLElement;
    const isOnList = target !== this.control;
    if (isOnList && offsetX >= target.clientWidth) return;
    const down = isOnList ? offsetY + target.offsetTop : offsetY;
    this.focus();
    event.preventDefault();
    const { element } = this.#list!;
    const index = this.#seen + Math.floor((down - element.offsetTop) / this.#rowHeight);
    if (element.children[index]) this.#list!.press(index, event);
  }

  #open() {
    if (this.isFixed) return;
    const { options, multiSelect } = this.placed.field;
    const labels = (options ?? []).map(({ label }) => label);
    const list = (this.#list = new OptionList(labels, multiSelect, (isPressed) => this.#changed(isPressed)));
    list.element.role = 'presentation';
    this.control.replaceChildren(list.element);
    this.#picture.show();
    this.#seen = this.placed.field.rows!.first;
    this.#show();
    this.#picture.followZoom(() => this.#show());
    list.element.addEventListener('scroll', () => void this.#draw());
  }

  /** What was chosen last, be it here or elsewhere. */
  #show() {
    const list = this.#list!;
    const { element } = list;
    const { selected, rows } = this.placed.field;
    const typed = this.filling.typed(this.key);
    const { indices, first = rows!.first } = typed?.kind === 'selection' ? typed : { indices: selected ?? [] };
    element.style.top = points(rows!.top);
    element.style.setProperty('--row', points(rows!.height));
    list.chosen = indices;
    this.control.setAttribute('aria-activedescendant', list.activeId);
    // The last rows begin at the top, too: the picture cuts none there.
    const room = element.clientHeight / this.#rowHeight;
    element.style.paddingBottom = `${Math.max(room - this.#wholeRows, 0) * this.#rowHeight}px`;
    element.scrollTop = Math.round(first * this.#rowHeight);
    void this.#draw();
  }

  async #draw() {
    const drawn = await this.#picture.draw();
    if (!drawn) return;
    this.element.style.setProperty('--border', points(drawn.border));
    this.#picture.show(drawn.picture);
    this.#seen = this.#first;
  }

  #changed(isPressed: boolean) {
    const { filling, key } = this;
    const { element, active, activeId } = this.#list!;
    // The web view has shown it to the pixel, the picture begins with a row.
    const first = Math.max(this.#first, active - this.#wholeRows + 1);
    element.scrollTop = Math.round(Math.min(first, active) * this.#rowHeight);
    filling.type(key, this.#choice);
    this.control.setAttribute('aria-activedescendant', activeId);
    void this.#draw();
    clearTimeout(this.#pause);
    if (isPressed) this.#takeOver();
    else this.#pause = setTimeout(() => this.#takeOver(), choosingPause);
  }

  #typed(event: KeyboardEvent) {
    if (handleProgramKeys(this, event) || !this.#list) return;
    if (event.key === 'Enter') this.#takeOver();
    else if (!this.#list.handle(event)) return;
    event.preventDefault();
  }

  #takeOver() {
    clearTimeout(this.#pause);
    void this.coverUntil(this.filling.leave(this.key));
  }
}
