import type { PageView } from '../viewer/layers';
import { newElement } from '../widgets/element';
import { attempt } from '../widgets/notices';
import { FieldBox } from './field-box';
import { type PlacedField, nameOf } from './fields';
import type { Filling } from './filling';
import { handleProgramKeys } from './program-keys';

/** Leads to something else: it holds no value that people type. */
export class ButtonControl extends FieldBox {
  constructor(
    view: PageView,
    filling: Filling,
    placed: PlacedField,
    private label: (name: string) => string,
    run: (placed: PlacedField) => unknown,
  ) {
    const button = newElement('button', { type: 'button' });
    super(view, filling, placed, button);
    button.addEventListener('click', () => void attempt(this, () => run(this.placed)));
    button.addEventListener('keydown', (event) => handleProgramKeys(this, event));
  }

  override follow(placed: PlacedField) {
    super.follow(placed);
    this.element.title = this.control.ariaLabel = this.label(placed.field.caption || nameOf(placed.field));
  }
}
