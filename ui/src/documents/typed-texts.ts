import { computed, signal } from '@preact/signals';

interface TypedText {
  text: string;
  takeOver: (text: string) => Promise<unknown>;
  isOnItsWay: boolean;
}

/**
 * What is typed into fields of a document and not part of it yet. It counts as a change from the
 * first letter, and becomes one when the field is left or the document is saved.
 */
export class TypedTexts {
  #texts = signal<ReadonlyMap<string, TypedText>>(new Map());
  readonly areThere = computed(() => this.#texts.value.size > 0);

  get names() {
    return this.#texts.peek().keys();
  }

  /** None where the field shows what the document holds. */
  of(field: string): string | undefined {
    return this.#texts.value.get(field)?.text;
  }

  /** Whether something is there that is not on its way into the document either. */
  isWaiting(field: string) {
    return this.#texts.value.get(field)?.isOnItsWay === false;
  }

  set(field: string, text: string, takeOver: TypedText['takeOver']) {
    this.#put(field, { text, takeOver, isOnItsWay: false });
  }

  forget(field: string) {
    this.#put(field, undefined);
  }

  async takeOver(field: string) {
    const typed = this.#texts.value.get(field);
    if (!typed || typed.isOnItsWay) return;
    typed.isOnItsWay = true;
    await typed.takeOver(typed.text);
    if (this.#texts.value.get(field) === typed) this.forget(field);
  }

  takeOverAll() {
    return Promise.all([...this.#texts.value.keys()].map((field) => this.takeOver(field)));
  }

  #put(field: string, typed: TypedText | undefined) {
    const texts = new Map(this.#texts.value);
    if (typed) texts.set(field, typed);
    else texts.delete(field);
    this.#texts.value = texts;
  }
}
