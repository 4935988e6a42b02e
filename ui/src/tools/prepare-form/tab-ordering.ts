import { computed, signal } from '@preact/signals';
import type { Page } from '../../documents/open-document';
import type { PlacedField } from '../../forms/fields';
import { clearSelection, select } from '../../viewer/page-tool';
import type { FieldEdits } from './field-edits';

/** The order in which the Tab key goes through the fields of a page. */
export class TabOrdering {
  /** The fields pressed so far, all of one page; none while no order is being made. */
  #pressed = signal<readonly string[] | undefined>(undefined);
  readonly isActive = computed(() => this.#pressed.value !== undefined);

  constructor(private edits: FieldEdits) {}

  begin() {
    select(this.#selection);
    this.#pressed.value = [];
  }

  #selection = { clear: () => (this.#pressed.value = undefined) };

  /** What stands on a field: its place in the order, or nothing if that is still to come. */
  numberOf({ key, page }: PlacedField) {
    const pressed = this.#pressed.value;
    if (!pressed) return undefined;
    const at = pressed.indexOf(key);
    if (at >= 0) return at + 1;
    const onPage = this.#on(page);
    const isBeingMade = onPage.some((one) => pressed.includes(one.key));
    return isBeingMade ? undefined : onPage.findIndex((one) => one.key === key) + 1;
  }

  /** The next in turn. With the last one the order stands. */
  async press({ key, page }: PlacedField) {
    const pressed = this.#pressed.peek()!;
    if (pressed.includes(key)) return;
    const onPage = this.#on(page);
    const isOtherPage = pressed.length > 0 && !onPage.some((one) => one.key === pressed[0]);
    if (isOtherPage) await this.#keep(pressed);
    this.#pressed.value = isOtherPage ? [key] : [...pressed, key];
    if (this.#pressed.peek()!.length === onPage.length) await this.#keep(this.#pressed.peek()!);
  }

  setBy(way: 'rows' | 'columns', page: Page) {
    this.#pressed.value = [];
    return this.edits.setOrder(page, way);
  }

  /** Fields that were not pressed follow as they did. */
  async finish() {
    const pressed = this.#pressed.peek()!;
    clearSelection();
    if (pressed.length > 0) await this.#keep(pressed);
  }

  async #keep(pressed: readonly string[]) {
    const first = this.edits.fields.find(pressed[0]!);
    if (!first) return;
    const onPage = this.#on(first.page);
    const inTurn = pressed.flatMap((key) => onPage.find((one) => one.key === key) ?? []);
    const others = onPage.filter(({ key }) => !pressed.includes(key));
    await this.edits.setOrder(first.page, [...inTurn, ...others]);
    if (this.#pressed.peek() === pressed) this.#pressed.value = [];
  }

  #on(page: Page) {
    return this.edits.fields.all.value.filter((one) => one.page.id === page.id);
  }
}
