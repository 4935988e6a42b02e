/** What it takes to go one step back or forward, and how much memory that holds. */
export interface Step {
  bytes: number;
  /** Given by the history: the oldest go first. */
  age?: number;
  /** Frees the memory; called once the step is not needed any more. */
  release(): void;
}

/**
 * Bounds the memory of all open documents' histories together. The oldest steps go first; the
 * newest step of each history stays, so that the last change can always be undone.
 */
export class HistoryMemory {
  #histories = new Set<History<Step>>();
  #age = 0;

  constructor(private limit: number) {}

  add(history: History<Step>) {
    this.#histories.add(history);
  }

  remove(history: History<Step>) {
    this.#histories.delete(history);
  }

  nextAge() {
    return ++this.#age;
  }

  trim() {
    let total = 0;
    for (const history of this.#histories) total += history.bytes;
    while (total > this.limit) {
      const oldest = this.#oldest();
      if (!oldest) return;
      total -= oldest.dropOldest();
    }
  }

  #oldest() {
    let oldest: History<Step> | undefined;
    for (const history of this.#histories)
      if (history.oldestAge < (oldest?.oldestAge ?? Infinity)) oldest = history;
    return oldest;
  }
}

/** Undo and redo. Taking a step answers the step that leads back. */
export class History<S extends Step> {
  #past: S[] = [];
  #future: S[] = [];

  constructor(private memory: HistoryMemory) {
    memory.add(this);
  }

  get nextUndo() {
    return this.#past.at(-1);
  }

  get nextRedo() {
    return this.#future.at(-1);
  }

  /** Both lists begin with the farthest step. */
  get steps() {
    return { past: [...this.#past], future: [...this.#future] };
  }

  /** Takes up the steps of a former history. */
  resume({ past, future }: { past: S[]; future: S[] }) {
    for (const step of past) this.#push(this.#past, step);
    for (const step of future) this.#push(this.#future, step);
  }

  get bytes() {
    return [...this.#past, ...this.#future].reduce((sum, { bytes }) => sum + bytes, 0);
  }

  /** Infinity when nothing may be dropped. */
  get oldestAge() {
    return this.#droppable()?.[0]?.age ?? Infinity;
  }

  /** Notes a change that was made, given the step that undoes it. */
  record(step: S) {
    for (const former of this.#future.splice(0)) former.release();
    this.#push(this.#past, step);
  }

  undo(take: (step: S) => Promise<S>) {
    return this.#move(this.#past, this.#future, take);
  }

  redo(take: (step: S) => Promise<S>) {
    return this.#move(this.#future, this.#past, take);
  }

  /** Undoes a change that was never finished: nothing leads forward to it again. */
  async abandon(take: (step: S) => Promise<S>) {
    await this.undo(take);
    this.#future.pop()?.release();
  }

  /** Answers the memory freed. */
  dropOldest() {
    const step = this.#droppable()?.shift();
    step?.release();
    return step?.bytes ?? 0;
  }

  close() {
    for (const step of [...this.#past, ...this.#future]) step.release();
    this.memory.remove(this);
  }

  async #move(from: S[], to: S[], take: (step: S) => Promise<S>) {
    const step = from.at(-1);
    if (!step) return;
    // A step that fails stays where it is and can be tried again.
    const back = await take(step);
    from.pop();
    step.release();
    this.#push(to, back);
  }

  #push(list: S[], step: S) {
    step.age = this.memory.nextAge();
    list.push(step);
    this.memory.trim();
  }

  /** The farthest redo steps go before undo steps do; both lists begin with the farthest step. */
  #droppable() {
    if (this.#future.length > 1) return this.#future;
    if (this.#past.length > 1) return this.#past;
    return undefined;
  }
}
