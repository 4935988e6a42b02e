import { type ReadonlySignal, computed, effect, signal, untracked } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { stateToReplace } from '../documents/state-to-replace';
import { notifyFailure, withdrawFailure } from '../widgets/notices';

const field = 'stamp';

/** In milliseconds, after the last letter. */
const pause = 300;

/** What a change was to take the place of has gone before its turn came, and the change with it. */
class Undone extends Error {}

interface StampPanel<Choices> {
  /** Another object with every change in the panel. */
  choices: ReadonlySignal<Choices>;
  hasContent: () => boolean;
  /** Why it cannot be put on the pages, if so. */
  problem: () => string | undefined;
  /** Asks for the change at once, with this `inPlaceOf`. */
  write: (inPlaceOf: () => number | undefined) => Promise<unknown>;
  written: () => void;
  /** Other changes have followed: what is on the pages stays as it is now. */
  ended: () => void;
}

/**
 * What a panel puts on the pages. It is previewed there before, and counts as typed into the
 * document: it is unsaved, and saving or leaving the panel puts it on the pages. What is chosen in the panel afterwards
 * changes what stands there: nobody who goes on typing wants a second one over the first.
 */
export class StampInWork<Choices> {
  /** What was chosen for the pages as they are; `state` is the document's after it was put there. */
  #put = signal<{ choices: Choices; state?: number } | undefined>(undefined);
  /** One may follow before the one before it has ended. */
  #writesUnderWay = signal(0);
  readonly isWorking = computed(() => this.#writesUnderWay.value > 0);
  #stands = false;
  #isLeft = false;

  /** `shown` is chosen already for what the pages show. */
  constructor(
    private document: OpenDocument,
    private panel: StampPanel<Choices>,
    shown?: Choices,
  ) {
    if (shown) this.#put.value = { choices: shown };
  }

  get isChanged() {
    return this.#put.value?.choices !== this.panel.choices.value;
  }

  /** Not once it was undone. */
  get isOnPages() {
    return this.#put.value?.state === this.document.state;
  }

  get isPreviewed() {
    const isBeingReplaced = this.isWorking.value && this.#put.value?.state !== undefined;
    return this.isChanged && !this.isOnPages && !isBeingReplaced;
  }

  /** Answers how to end it: what was not given up is on the pages then. */
  begin() {
    const { typed } = this.document;
    let timer: ReturnType<typeof setTimeout>;
    const stops = [
      effect(() => {
        const counts = this.isChanged && this.panel.hasContent();
        untracked(() => (counts ? typed.set(field, '', this.#save) : typed.forget(field)));
      }),
      effect(() => this.#followDocument()),
      this.panel.choices.subscribe(() => {
        clearTimeout(timer);
        timer = setTimeout(() => this.#changeOnPages(), pause);
      }),
      () => clearTimeout(timer),
    ];
    return () => {
      this.#isLeft = true;
      if (this.isChanged && this.panel.hasContent()) void this.put();
      for (const stop of stops) stop();
    };
  }

  /** Leaves the pages as they are. */
  giveUp() {
    this.#put.value = { ...this.#put.peek(), choices: this.panel.choices.peek() };
  }

  /** Puts it on the pages at once; not a second time while saving does so. */
  async put() {
    const { typed } = this.document;
    await (typed.of(field) === undefined ? this.#write() : typed.takeOver(field));
  }

  #changeOnPages() {
    const { hasContent, problem } = this.panel;
    const stands = this.isOnPages || this.isWorking.value;
    if (stands && this.isChanged && hasContent() && !problem()) void this.put();
  }

  #followDocument() {
    const put = this.#put.value;
    if (put?.state === undefined || this.isWorking.value) return;
    const stood = this.#stands;
    this.#stands = this.isOnPages;
    if (this.#stands) return;
    if (this.document.state > put.state) {
      this.#put.value = undefined;
      untracked(this.panel.ended);
    } else if (stood) {
      // Undone, and with it what was being typed: the pages are to be seen as they are.
      this.#put.value = { ...put, choices: this.panel.choices.peek() };
    } else if (this.isChanged) {
      this.#put.value = undefined;
    }
  }

  #save = async () => {
    try {
      await this.#write();
      withdrawFailure(StampInWork, this.document);
      return true;
    } catch (failure) {
      notifyFailure(failure, StampInWork, this.document);
      if (!this.#isLeft) this.document.typed.set(field, '', this.#save);
      return false;
    }
  };

  async #write() {
    const problem = this.panel.problem();
    if (problem) throw new Error(problem);
    const choices = this.panel.choices.peek();
    const stands = this.isOnPages || this.isWorking.value;
    this.#writesUnderWay.value++;
    try {
      await this.panel.write(() => this.#formerState(stands));
      this.#put.value = { choices, state: this.document.state };
      this.panel.written();
    } catch (failure) {
      if (!(failure instanceof Undone)) throw failure;
    } finally {
      this.#writesUnderWay.value--;
    }
  }

  #formerState(stood: boolean) {
    const state = stateToReplace(this.document, this.#put.peek()?.state);
    if (stood && state !== undefined && this.document.state < state) throw new Undone();
    return state;
  }
}
