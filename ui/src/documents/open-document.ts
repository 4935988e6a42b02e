import { computed, signal } from '@preact/signals';
import { discardTemporaryFile } from '../bridge/create';
import * as commands from '../bridge/documents';
import type { DocumentInfo, DocumentMeta, OpenedDocument } from '../bridge/documents';
import { type Drawing, type DrawingChange, Drawings, asInputs } from '../drawings/drawings';
import { type MarkChange, RedactionMarks } from '../redaction/mark-changes';
import { type EditStep, type StepMemory, editStep, stepMemories, stepsFromMemory } from './edit-steps';
import { baseName, fileName, folderOf } from './file-names';
import { History, HistoryMemory } from './history';
import { type Page, changedPage, newPage, nextNumber, numberAbove } from './page';
import { TypedTexts } from './typed-texts';

export { type Page, changedAt, changedPage, newLooks, newPage } from './page';

/** Where the reader is, so that going back to a tab shows the same place. */
export interface Place {
  zoom: ZoomMode;
  /** The id of the page to which the zoom is fitted, where pages differ in size. */
  fittedTo?: number;
  page: number;
  /** Offset into the page as a fraction of its size. */
  x: number;
  y: number;
}

/** "fit" fits the width without enlarging a small page beyond reason. */
export type ZoomMode = number | 'fit' | 'width' | 'page';

/** What only the page knows of a document; another page can go on with it. */
export interface DocumentMemory {
  state: number;
  savedState: number;
  info?: DocumentInfo;
  drawings: readonly Drawing[];
  /** Their `id`s, by which drawings name them. */
  pages: readonly number[];
  past: StepMemory[];
  future: StepMemory[];
  /** A change of the content is under way: whether it has happened yet, only the engine knows. */
  isChanging: boolean;
}

type Content = NonNullable<EditStep['content']>;

interface ChangeAnswer {
  meta: DocumentMeta;
  /** Some commands answer the bytes from before the change too. */
  undoSnapshot?: KeptBytes;
  /** The command found nothing to change, so there is nothing to undo. */
  isUnchanged?: boolean;
  /** What the next save writes as title, author and so on, whatever was typed before. */
  info?: DocumentInfo;
}

interface ChangeManner {
  /**
   * For work that only reads for a long time before it changes anything: the document can be read
   * until it calls `begin`.
   */
  startsLater?: boolean;
  /**
   * Answers the state that a former change has led to. Where nothing was done since, this one takes
   * its place: it is undone before, and comes back if this one fails.
   */
  inPlaceOf?: () => number | undefined;
}

export class DrawingsNotSaved extends Error {}

const historyMemory = new HistoryMemory(384 * 1024 * 1024);

/** In milliseconds: such as the steps of an arrow key that is held down. */
const together = 1000;

export class OpenDocument {
  readonly id: string;
  readonly encrypted: boolean;
  /** It may have been saved under other names since. */
  readonly openedFrom: string;
  readonly path = signal('');
  /**
   * What a new document is called until the user has given it a place. Its file is a temporary one
   * until then, which nobody needs to hear of: see `baseName` and `beside`. With a folder before it
   * where one is to be proposed.
   */
  readonly newName = signal<string | undefined>(undefined);
  readonly pages = signal<readonly Page[]>([]);
  readonly selection = signal<ReadonlySet<number>>(new Set());
  readonly currentPage = signal(0);
  /** Title, author and so on as edited here and not yet saved; none if they were never edited. */
  readonly info = signal<DocumentInfo | undefined>(undefined);
  readonly canUndo = signal(false);
  readonly canRedo = signal(false);
  readonly isBusy = signal(false);
  /** Always such that nothing is lost if the page ends now. */
  readonly memory = signal<DocumentMemory | undefined>(undefined);
  place: Place = { zoom: 'fit', page: 0, x: 0, y: 0 };

  #state = signal(0);
  #savedState = signal(0);
  readonly typed = new TypedTexts();
  readonly drawings = new Drawings();
  readonly marks: RedactionMarks;
  readonly isUnsaved = computed(
    () =>
      this.newName.value !== undefined ||
      this.#state.value !== this.#savedState.value ||
      this.typed.areThere.value ||
      this.drawings.isWaiting.value,
  );

  #history = new History<EditStep>(historyMemory);
  #work: Promise<unknown> = Promise.resolve();
  #users: Promise<unknown>[] = [];
  #lastDrawn?: { name?: string; ids: string; step: EditStep; time: number };
  #contentVersion = 0;
  #isChanging = false;
  #temporaryFile?: string;
  #results?: ReadonlySet<number>;

  constructor(
    opened: Pick<OpenedDocument, 'id' | 'path' | 'encrypted' | 'pageSizes'>,
    /** Rises with every file that the user asked for. */
    readonly order: number,
    newName?: string,
  ) {
    this.id = opened.id;
    this.marks = new RedactionMarks(opened.id);
    this.encrypted = opened.encrypted;
    this.openedFrom = this.path.value = opened.path;
    this.newName.value = newName;
    if (newName !== undefined) this.#temporaryFile = opened.path;
    this.pages.value = opened.pageSizes.map((size) => newPage(size));
  }

  /** Where the page stands, counted from 0; -1 when it has gone. */
  indexOf(page: Pick<Page, 'id'> | undefined) {
    return this.pages.value.findIndex(({ id }) => id === page?.id);
  }

  /** Begins at this place. */
  startAt(place: Place) {
    const page = Math.min(place.page, this.pages.peek().length - 1);
    this.place = { ...place, page };
    this.currentPage.value = page;
  }

  /**
   * Goes on with a document that a former page has worked on. Whatever is asked for meanwhile waits:
   * a save would write the file without its drawings and call them saved.
   */
  resume(memory: DocumentMemory | Promise<DocumentMemory>) {
    // As long as nobody knows, keys are to count and a close is to ask.
    this.canUndo.value = true;
    this.#state.value = nextNumber();
    return this.#exclusively(async () => this.#goOnFrom(await memory));
  }

  async #goOnFrom(memory: DocumentMemory) {
    const { state, savedState, info, drawings, pages, past, future, isChanging } = memory;
    const steps = [...past, ...future];
    numberAbove([state, savedState, ...steps.map((step) => step.state)]);
    for (const known of [pages, ...steps.map((step) => step.pages ?? [])]) numberAbove(known);
    this.pages.value = this.pages.value.map((page, index) => ({ ...page, id: pages[index] ?? page.id }));
    this.#history.resume({
      past: stepsFromMemory(past, pages),
      future: stepsFromMemory(future, pages),
    });
    this.#state.value = state;
    this.#savedState.value = savedState;
    this.info.value = info;
    this.drawings.resume(drawings);
    if (!isChanging) return;
    // Nobody knows where the drawings would be now. The change can be done again.
    if (drawings.length > 0) return this.#history.abandon((step) => this.#take(step));
    // The answer tells the pages as they are. What the engine still works on comes too late for it.
    const now = await commands.snapshotDocument(this.id);
    this.#show([], await commands.restoreDocument(this.id, { bytes: now }));
    now.release();
  }

  /** Rises with every change; undoing and redoing lead back to the numbers of then. */
  get state() {
    return this.#state.value;
  }

  /** Whether the change that led to this state still counts: it was not undone. */
  keeps(state: number) {
    const memory = this.memory.value;
    return memory?.state === state || memory?.past.some((step) => step.state === state) === true;
  }

  /** What is under way or waits for its turn; another promise with every piece of work. */
  get work() {
    return this.#work;
  }

  /** Waits until nothing is: pages and drawings are then as they are between two changes. */
  async settled() {
    for (let work; work !== this.#work; ) await (work = this.#work);
  }

  get name() {
    return fileName(this.newName.value ?? this.path.value);
  }

  /** For names of files made from it. */
  get baseName() {
    return this.newName.value === undefined ? baseName(this.path.value) : this.name;
  }

  /** A path to propose for a file made from it; without a folder if it has no place itself. */
  beside(name: string) {
    const own = this.newName.value ?? this.path.value;
    return own.includes('/') ? `${folderOf(own)}/${name}` : name;
  }

  /**
   * The number that pictures of pages must be asked for with. There is none while a change is
   * under way: a picture made then could show the state before or after it.
   */
  get contentVersion() {
    return this.#isChanging ? undefined : this.#contentVersion;
  }

  /**
   * What `ask` tells of these pages. While a change is under way, the answer could tell the state before or
   * after it: it is asked for again then. None once it is not wanted any more.
   */
  async whatHolds<Told>(ask: (pages: readonly Page[]) => Promise<Told>, isWanted = () => true) {
    while (isWanted()) {
      const version = this.contentVersion;
      if (version === undefined) {
        await this.work;
        continue;
      }
      const told = await ask(this.pages.peek());
      if (this.contentVersion === version) return told;
    }
    return undefined;
  }

  /** The same, but while a change is under way that of the content it began with. */
  get formerVersion() {
    return this.#contentVersion;
  }

  /** Its pages look otherwise from now on, though nothing in it has changed. */
  redraw() {
    this.#contentVersion = nextNumber();
    this.pages.value = this.pages.value.map(changedPage);
  }

  /**
   * Carries out a command that changes the content. `arrange` tells which of the former pages
   * stand where afterwards; `redraw` what becomes of the drawings, where they are concerned.
   */
  change<Answer extends ChangeAnswer>(
    run: (begin: () => void) => Promise<Answer>,
    arrange: (pages: readonly Page[], answer: Answer) => readonly Page[],
    redraw?: (pages: readonly Page[], answer: Answer) => DrawingChange | Promise<DrawingChange>,
    { startsLater, inPlaceOf }: ChangeManner = {},
  ): Promise<Answer> {
    let unused: KeptBytes | undefined;
    const change = () =>
      this.#changingContent(async (begin) => {
        const before = this.pages.value;
        const snapshot = await commands.snapshotDocument(this.id);
        unused = snapshot;
        this.#remember(snapshot);
        const answer = await run(begin);
        answer.undoSnapshot?.release();
        if (answer.isUnchanged) return answer;
        const pages = arrange(before, answer);
        const info = answer.info && (this.info.value ?? null);
        let change: DrawingChange = [];
        try {
          if (redraw) change = await redraw(pages, answer);
        } finally {
          const drawings = this.drawings.take(change);
          const content = { snapshot, pages: before };
          this.#history.record(editStep(this.#state.value, { content, drawings, info }));
          if (answer.info) this.info.value = answer.info;
          unused = undefined;
          this.#show(pages, answer.meta);
          this.#state.value = nextNumber();
        }
        return answer;
      }, startsLater);
    const changing = this.#exclusively(() => this.#inPlaceOf(inPlaceOf?.(), change));
    const release = () => unused?.release();
    changing.then(release, release);
    return changing;
  }

  /** The information goes into the file with the next save; `inFile` is what it holds now. */
  editInfo(changed: Partial<DocumentInfo>, inFile: DocumentInfo) {
    return this.#exclusively(async () => {
      const former = this.info.value ?? inFile;
      this.#history.record(editStep(this.#state.value, { info: former }));
      this.info.value = { ...former, ...changed };
      this.#state.value = nextNumber();
    });
  }

  /**
   * Seen at once, also while other work is under way; one step to undo. Changes with the same `name`
   * to the same drawings are one step together while they follow each other closely.
   */
  changeDrawings(change: DrawingChange, name?: string) {
    this.drawings.announce(change);
    return this.#exclusively(async () => {
      const drawings = this.drawings.take(change);
      const ids = change.map(({ id }) => id).join();
      const last = this.#lastDrawn;
      const isNext = last && last.step === this.#history.nextUndo && !this.#history.nextRedo;
      const isSame = name !== undefined && last?.name === name && last.ids === ids;
      const goesOn = isNext && isSame && Date.now() - last.time < together;
      const step = goesOn ? last.step : editStep(this.#state.value, { drawings });
      if (!goesOn) this.#history.record(step);
      this.#lastDrawn = { name, ids, step, time: Date.now() };
      this.#state.value = nextNumber();
    });
  }

  /** One step to undo, which takes no copy of the document. */
  changeMarks(change: MarkChange) {
    return this.#exclusively(async () => {
      const marks = await this.marks.take(change, this.pages.value);
      this.#history.record(editStep(this.#state.value, { marks }));
      this.#state.value = nextNumber();
    });
  }

  undo() {
    return this.#exclusively(() => this.#history.undo((step) => this.#take(step)));
  }

  redo() {
    return this.#exclusively(() => this.#history.redo((step) => this.#take(step)));
  }

  /**
   * With `onlyIfUnchanged` it fails with `changedOnDisk` rather than replace the work of others. With
   * `DrawingsNotSaved` when the file is there, but without the drawings. Answers false when it is
   * there, but without something that was being typed.
   */
  async save(path: string, onlyIfUnchanged = false) {
    // Without waiting: what it changes comes before the saving.
    const hasTyped = this.typed.takeOverAll();
    await this.#exclusively(async () => {
      // The open document stays without them: they can still be changed, and the next save is right.
      const problem = await commands.saveDocument(this.id, {
        outputPath: path,
        meta: this.info.value ?? null,
        onlyIfUnchanged,
        drawings: asInputs(this.drawings.recorded, this.pages.value),
      });
      this.path.value = path;
      this.newName.value = undefined;
      if (path === this.#temporaryFile) this.#temporaryFile = undefined;
      if (problem !== null) {
        this.#savedState.value = nextNumber();
        throw new DrawingsNotSaved(problem);
      }
      this.#savedState.value = this.#state.value;
      await this.discardTemporaryFile();
    });
    return hasTyped;
  }

  /** The engine has all of it, so that the document can go on without. */
  async discardTemporaryFile() {
    const file = this.#temporaryFile;
    if (file === undefined) return;
    this.#temporaryFile = undefined;
    // One that cannot be deleted is left to the system, as after a crash.
    await discardTemporaryFile({ path: file }).catch(() => {});
  }

  keepOpenFor(work: Promise<unknown>) {
    this.#users.push(work);
  }

  /** Waits for work under way, such as a save, before the document goes. */
  async close() {
    await Promise.allSettled([this.#work, ...this.#users]);
    this.#history.close();
    await commands.closePdf(this.id);
    await this.discardTemporaryFile();
  }

  async #take(step: EditStep): Promise<EditStep> {
    const back = await this.#goTo(step);
    this.#state.value = step.state;
    return back;
  }

  /** Answers the step that leads back. */
  async #goTo({ content, drawings, info, marks }: EditStep): Promise<EditStep> {
    const state = this.#state.value;
    const formerContent = content && (await this.#restore(content));
    const formerInfo = info === undefined ? undefined : (this.info.value ?? null);
    if (info !== undefined) this.info.value = info ?? undefined;
    return editStep(state, {
      content: formerContent,
      info: formerInfo,
      drawings: drawings && this.drawings.take(drawings),
      marks: marks && (await this.marks.take(marks, this.pages.value)),
    });
  }

  async #restore({ snapshot, pages }: Content): Promise<Content> {
    const former = { snapshot: await commands.snapshotDocument(this.id), pages: this.pages.value };
    this.#remember(former.snapshot);
    await this.#changingContent(async () => {
      this.#show(pages, await commands.restoreDocument(this.id, { bytes: snapshot }));
    });
    this.#selectReturned(former.pages);
    return former;
  }

  /** Selects the pages that an undo or redo has brought back. */
  #selectReturned(former: readonly Page[]) {
    const known = new Set(former.map(({ id }) => id));
    const returned = this.pages.value.filter(({ id }) => !known.has(id));
    // All of them, where the page numbers are not known any more.
    const isOther = returned.length === this.pages.value.length;
    if (returned.length > 0 && !isOther) this.selectResults(returned.map(({ id }) => id));
  }

  #show(pages: readonly Page[], { pageSizes }: DocumentMeta) {
    const isAsExpected = pages.length === pageSizes.length;
    this.#contentVersion = nextNumber();
    this.pages.value = pageSizes.map((size, index) =>
      isAsExpected ? { ...pages[index]!, ...size } : newPage(size),
    );
    const remaining = new Set(this.pages.value.map((page) => page.id));
    const selected = [...this.selection.value].filter((id) => remaining.has(id));
    if (this.hasChosenPages) this.selection.value = new Set(selected);
    else this.selectResults(selected);
  }

  /** Selects what a command has brought, so that people see it. They have not chosen these pages. */
  selectResults(ids: Iterable<number>) {
    this.#results = new Set(ids);
    this.selection.value = this.#results;
  }

  get hasChosenPages() {
    return this.selection.value !== this.#results;
  }

  /** `before` is what a change that is about to begin will replace. */
  #remember(before?: KeptBytes) {
    const { past, future } = this.#history.steps;
    const pages = this.pages.value.map(({ id }) => id);
    const state = this.#state.value;
    // As if it had happened: a step back too many does no harm, one too few does.
    if (before) past.push(editStep(state, { content: { snapshot: before, pages: this.pages.value } }));
    this.memory.value = {
      state: before ? nextNumber() : state,
      savedState: this.#savedState.value,
      info: this.info.value,
      drawings: this.drawings.recorded,
      pages,
      past: stepMemories(past, pages),
      future: stepMemories(before ? [] : future, pages),
      isChanging: before !== undefined,
    };
  }

  async #inPlaceOf<T>(state: number | undefined, change: () => Promise<T>) {
    if (state !== this.#state.value) return change();
    await this.#history.undo((step) => this.#take(step));
    try {
      return await change();
    } catch (failure) {
      await this.#history.redo((step) => this.#take(step));
      throw failure;
    }
  }

  async #changingContent<T>(
    work: (begin: () => void) => Promise<T>,
    startsLater = false,
  ) {
    const begin = () => {
      this.#isChanging = true;
    };
    if (!startsLater) begin();
    try {
      return await work(begin);
    } finally {
      this.#isChanging = false;
      // Also wakes the surfaces, which stopped asking for pictures.
      this.pages.value = [...this.pages.value];
    }
  }

  /** One at a time, in the order asked for: quick repeated clicks all count. */
  #exclusively<T>(work: () => Promise<T>): Promise<T> {
    const run = async () => {
      this.isBusy.value = true;
      try {
        return await work();
      } finally {
        this.isBusy.value = false;
        this.canUndo.value = this.#history.nextUndo !== undefined;
        this.canRedo.value = this.#history.nextRedo !== undefined;
        this.#remember();
      }
    };
    const result = this.#work.then(run);
    this.#work = result.catch(() => {});
    return result;
  }
}
