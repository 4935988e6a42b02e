import type { PageView } from '../viewer/layers';
import { newElement } from '../widgets/element';
import { FieldBox } from './field-box';
import { nameOf, type PlacedField } from './fields';
import type { Filling } from './filling';
import { handleProgramKeys } from './program-keys';

const steps: Record<string, 1 | -1> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

/** A check box or a radio button. */
export class TickControl extends FieldBox<HTMLInputElement> {
  constructor(view: PageView, filling: Filling, placed: PlacedField) {
    const { kind, fieldName } = placed.field;
    const type = kind === 'radioButton' ? 'radio' : 'checkbox';
    // The name makes those of a group one for screen readers.
    const input = newElement('input', { type, name: fieldName });
    super(view, filling, placed, input);
    input.addEventListener('click', (event) => this.isFixed && event.preventDefault());
    input.addEventListener('change', () => {
      void this.coverUntil(filling.commit(this.key, { kind: 'checked', checked: input.checked }));
    });
    input.addEventListener('keydown', (event) => this.#pressed(event));
  }

  /** As if it had been clicked. */
  tick() {
    this.focus();
    if (!this.control.checked) this.control.click();
  }

  override follow(placed: PlacedField) {
    super.follow(placed);
    const { field } = placed;
    if (field.kind === 'radioButton') this.control.ariaLabel = `${nameOf(field)}: ${field.onState}`;
    if (!this.filling.isUnderWay(placed)) this.control.checked = field.checked ?? false;
  }

  #pressed(event: KeyboardEvent) {
    const { filling, placed } = this;
    if (handleProgramKeys(this, event)) return;
    if (event.key === ' ') {
      // The web view ticks when the key goes up again, and not if the page has scrolled meanwhile.
      event.preventDefault();
      if (!event.repeat) this.control.click();
      return;
    }
    const step = steps[event.key];
    if (!step || placed.field.kind !== 'radioButton' || this.isFixed) return;
    event.preventDefault();
    const group = filling.radiosLike(placed);
    const at = group.findIndex(({ key }) => key === placed.key);
    const next = group[(at + step + group.length) % group.length]!;
    filling.enter(next);
    const control = filling.controls.get(next.key);
    if (control instanceof TickControl) control.tick();
  }
}
