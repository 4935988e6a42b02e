import { computed, signal } from '@preact/signals';

interface TypedText {
  text: string;
  /** Answers false if the document has not taken the text; it tells people why by itself. */
  takeOver: (text: string) => Promise<unknown>;
  isOnItsWay: boolean;
  /** Whether it has arrived, from the moment that it is on its way. */
  arrival?: Promise<boolean>;
}

/**
 * What is typed into fields of a document and not part of it yet. It counts as a change from the
 * first letter, and becomes one when the field is left or the document is saved.
 */
export class TypedTexts {
  #texts = signal<ReadonlyMap<string, TypedText>>(new Map());
  readonly areThere = computed(() => this.#texts.value.size > 0);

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

  /** Answers false if the text was refused. One that is on its way already is waited for. */
  async takeOver(field: string): Promise<boolean> {
    const typed = this.#texts.value.get(field);
    if (!typed) return true;
    if (!typed.isOnItsWay) typed.arrival = this.#send(field, typed);
    return typed.arrival ?? true;
  }

  /** Answers false if any was refused. */
  async takeOverAll() {
    const arrivals = [...this.#texts.value.keys()].map((field) => this.takeOver(field));
    return (await Promise.all(arrivals)).every(Boolean);
  }

  async #send(field: string, typed: TypedText) {
    typed.isOnItsWay = true;
    const answer = await typed.takeOver(typed.text);
    if (this.#texts.value.get(field) === typed) this.forget(field);
    return answer !== false;
  }

  #put(field: string, typed: TypedText | undefined) {
    const texts = new Map(this.#texts.value);
    if (typed) texts.set(field, typed);
    else texts.delete(field);
    this.#texts.value = texts;
  }
}
