import type { PageView } from '../viewer/layers';
import { FieldBox } from './field-box';
import { nameOf, type PlacedField } from './fields';
import type { Filling } from './filling';
import { handleProgramKeys } from './program-keys';

const steps: Record<string, 1 | -1> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/** A check box or a radio button. */
export class TickControl {
  readonly box;
  #input = document.createElement('input');

  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const { kind, fieldName } = placed.field;
    this.#input.type = kind === 'radioButton' ? 'radio' : 'checkbox';
    // Makes those of a group one for screen readers.
    this.#input.name = fieldName;
    this.box = new FieldBox(view, filling, placed, this.#input);
    this.#input.addEventListener('click', (event) => this.box.isFixed && event.preventDefault());
    this.#input.addEventListener('change', () => this.#changed());
    this.#input.addEventListener('keydown', (event) => this.#pressed(event));
  }

  focus() {
    this.#input.focus({ preventScroll: true });
  }

  /** As if it had been clicked. */
  tick() {
    this.focus();
    if (!this.#input.checked) this.#input.click();
  }

  follow(placed: PlacedField) {
    const { box } = this;
    box.follow(placed);
    const { field } = placed;
    if (field.kind === 'radioButton') this.#input.ariaLabel = `${nameOf(field)}: ${field.onState}`;
    if (!box.filling.isUnderWay(placed)) this.#input.checked = field.checked ?? false;
  }

  #changed() {
    const { box } = this;
    void box.coverUntil(box.filling.commit(box.key, { kind: 'checked', checked: this.#input.checked }));
  }

  #pressed(event: KeyboardEvent) {
    const { filling, placed } = this.box;
    if (handleProgramKeys(this.box, event)) return;
    if (event.key === ' ') {
      // The web view ticks when the key goes up again, and not if the page has scrolled meanwhile.
      event.preventDefault();
      if (!event.repeat) this.#input.click();
      return;
    }
    const step = steps[event.key];
    if (!step || placed.field.kind !== 'radioButton' || this.box.isFixed) return;
    event.preventDefault();
    const group = filling.radiosLike(placed);
    const at = group.findIndex(({ key }) => key === placed.key);
    const next = group[(at + step + group.length) % group.length]!;
    filling.enter(next);
    const control = filling.controls.get(next.key);
    if (control instanceof TickControl) control.tick();
  }
}
