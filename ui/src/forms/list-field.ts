import type { PageView } from '../viewer/layers';
import { DrawnWords, points } from './drawn-words';
import { FieldBox } from './field-box';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { OptionList } from './option-list';
import { handleProgramKeys } from './program-keys';

/** In points, where the form states none. */
const usualSize = 12;

/** A list in the page. Its options are there while it is in use; otherwise the picture shows them. */
export class ListControl {
  readonly box;
  #ground = document.createElement('div');
  #list?: OptionList;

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
    ground.addEventListener('blur', () => this.#left());
  }

  focus() {
    this.#ground.focus({ preventScroll: true });
  }

  follow(placed: PlacedField) {
    this.box.follow(placed);
    const { options, selected, required } = placed.field;
    this.#ground.ariaReadOnly = String(this.box.isFixed);
    this.#ground.ariaRequired = String(required);
    const chosen = (selected ?? []).map((index) => options?.[index]?.label ?? '').join(', ');
    this.#ground.ariaLabel = [nameOf(placed.field), chosen].filter(Boolean).join(': ');
  }

  /** The option that the picture shows under the pointer is the one that is meant. */
  #pressed(event: PointerEvent) {
    if (this.box.isFixed || this.#list) return;
    event.preventDefault();
    this.focus();
    const under = document.elementFromPoint(event.clientX, event.clientY);
    const index = [...this.#list!.element.children].indexOf(under!);
    event.stopPropagation();
    if (index >= 0) this.#list!.press(index, event);
  }

  #open() {
    if (this.#list || this.box.isFixed) return;
    const { field } = this.box.placed;
    const list = new OptionList(
      (field.options ?? []).map(({ label }) => label),
      field.multiSelect,
      () => this.#changed(),
    );
    this.#list = list;
    list.element.role = 'presentation';
    const size = field.fontSizePt || usualSize;
    list.element.style.fontSize = points(size);
    this.#ground.replaceChildren(list.element);
    const typed = this.box.filling.typed(this.box.key);
    list.chosen = typed?.kind === 'selection' ? typed.indices : (field.selected ?? []);
    this.#ground.setAttribute('aria-activedescendant', list.activeId);
    // As the picture shows it, on which people click.
    const { element } = list;
    const height = element.clientHeight;
    const line = (element.children[0] as HTMLElement | undefined)?.offsetHeight ?? height;
    element.style.paddingBottom = `${height % line}px`;
    const first = element.children[list.chosen[0] ?? 0] as HTMLElement | undefined;
    const isSeen = !first || first.offsetTop + first.offsetHeight <= element.clientHeight;
    element.scrollTop = isSeen ? 0 : first.offsetTop;
  }

  #changed() {
    const { filling, key } = this.box;
    filling.type(key, { kind: 'selection', indices: this.#list!.chosen });
    this.#ground.setAttribute('aria-activedescendant', this.#list!.activeId);
  }

  #typed(event: KeyboardEvent) {
    const { filling, key, placed } = this.box;
    if (handleProgramKeys(this.box, event) || !this.#list) return;
    if (event.key === 'Enter') void filling.leave(key);
    else if (event.key === 'Escape' && filling.typed(key)) {
      filling.giveUp(key);
      this.#list.chosen = placed.field.selected ?? [];
    } else if (!this.#list.handle(event)) return;
    event.preventDefault();
  }

  #left() {
    const { box } = this;
    const list = this.#list;
    void box.coverUntil(box.filling.leave(box.key), () => {
      if (box.isInUse || list !== this.#list) return;
      this.#ground.replaceChildren();
      this.#list = undefined;
    });
  }
}
