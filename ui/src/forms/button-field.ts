import type { PageView } from '../viewer/layers';
import { attempt } from '../widgets/notices';
import { FieldBox } from './field-box';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { handleProgramKeys } from './program-keys';

/** Leads to something else: it holds no value that people type. */
export class ButtonControl {
  readonly box;
  #button = document.createElement('button');

  constructor(
    view: PageView,
    filling: Filling,
    placed: PlacedField,
    private label: (name: string) => string,
    run: (placed: PlacedField) => unknown,
  ) {
    this.#button.type = 'button';
    this.box = new FieldBox(view, filling, placed, this.#button);
    this.#button.addEventListener('click', () => void attempt(this, () => run(this.box.placed)));
    this.#button.addEventListener('keydown', (event) => handleProgramKeys(this.box, event));
  }

  focus() {
    this.#button.focus({ preventScroll: true });
  }

  follow(placed: PlacedField) {
    this.box.follow(placed);
    this.#button.ariaLabel = this.label(placed.field.caption || nameOf(placed.field));
    this.box.element.title = this.#button.ariaLabel;
  }
}
