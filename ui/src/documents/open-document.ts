import { computed, signal } from '@preact/signals';
import * as commands from '../bridge/documents';
import type { DocumentInfo, DocumentMeta, OpenedDocument } from '../bridge/documents';
import { type Drawing, type DrawingChange, Drawings } from '../drawings/drawings';
import { History, HistoryMemory, type Step } from './history';
import { TypedTexts } from './typed-texts';

/** A page as the user knows it: it keeps its `id` when it moves, and gets a new `look` when changed. */
export interface Page {
  readonly id: number;
  readonly look: number;
  /** In points, as displayed. */
  readonly width: number;
  readonly height: number;
}

/** Where the reader is, so that going back to a tab shows the same place. */
export interface Place {
  zoom: ZoomMode;
  page: number;
  /** Offset into the page as a fraction of its size. */
  x: number;
  y: number;
}

/** "fit" fits the width without enlarging a small page beyond reason. */
export type ZoomMode = number | 'fit' | 'width' | 'page';

interface Content {
  snapshot: KeptBytes;
  pages: readonly Page[];
}

/** Brings back former content, former information or former drawings. */
interface EditStep extends Step {
  /** The state that the step leads to. */
  state: number;
  content?: Content;
  info?: DocumentInfo;
  drawings?: DrawingChange;
}

function contentStep(state: number, snapshot: KeptBytes, pages: readonly Page[]): EditStep {
  return {
    state,
    bytes: snapshot.byteLength,
    content: { snapshot, pages },
    release: () => snapshot.release(),
  };
}

function infoStep(state: number, info: DocumentInfo): EditStep {
  return { state, bytes: 0, info, release() {} };
}

function drawingStep(state: number, drawings: DrawingChange): EditStep {
  return { state, bytes: 0, drawings, release() {} };
}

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

interface StepMemory {
  state: number;
  snapshot?: KeptBytes;
  info?: DocumentInfo;
  drawings?: DrawingChange;
}

function stepMemory({ state, content, info, drawings }: EditStep): StepMemory {
  return { state, snapshot: content?.snapshot, info, drawings };
}

/** Without its former pages, the step shows new pictures of them all. */
function stepFromMemory({ state, snapshot, info, drawings }: StepMemory): EditStep {
  if (drawings) return drawingStep(state, drawings);
  return snapshot ? contentStep(state, snapshot, []) : infoStep(state, info!);
}

interface ChangeAnswer {
  meta: DocumentMeta;
  /** Some commands answer the bytes from before the change too. */
  undoSnapshot?: KeptBytes;
}

const historyMemory = new HistoryMemory(384 * 1024 * 1024);

/** In milliseconds: such as the steps of an arrow key that is held down. */
const together = 1000;

/** Numbers of states, pages and looks; above those that a former page gave. */
let lastNumber = 0;
const nextNumber = () => ++lastNumber;

export class OpenDocument {
  readonly id: string;
  readonly encrypted: boolean;
  readonly path = signal('');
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
  readonly isUnsaved = computed(
    () =>
      this.#state.value !== this.#savedState.value ||
      this.typed.areThere.value ||
      this.drawings.isWaiting.value,
  );

  #history = new History<EditStep>(historyMemory);
  #work: Promise<unknown> = Promise.resolve();
  #users: Promise<unknown>[] = [];
  #lastDrawn?: { ids: string; step: EditStep; time: number };
  #contentVersion = 0;
  #isChanging = false;

  constructor(
    opened: Pick<OpenedDocument, 'id' | 'path' | 'encrypted' | 'pageSizes'>,
    /** Rises with every file that the user asked for. */
    readonly order: number,
  ) {
    this.id = opened.id;
    this.encrypted = opened.encrypted;
    this.path.value = opened.path;
    this.pages.value = opened.pageSizes.map((size) => newPage(size));
  }

  /** Begins at this place. */
  startAt(place: Place) {
    const page = Math.min(place.page, this.pages.peek().length - 1);
    this.place = { ...place, page };
    this.currentPage.value = page;
  }

  /** Goes on with a document that a former page has worked on. */
  async resume(memory: DocumentMemory) {
    const { state, savedState, info, past, future, isChanging } = memory;
    const states = [state, savedState, ...past.map((step) => step.state), ...future.map((step) => step.state)];
    lastNumber = [...states, ...memory.pages].reduce((a, b) => Math.max(a, b), lastNumber);
    this.pages.value = this.pages.value.map((page, index) => ({
      ...page,
      id: memory.pages[index] ?? page.id,
    }));
    this.#history.resume({ past: past.map(stepFromMemory), future: future.map(stepFromMemory) });
    this.#state.value = state;
    this.#savedState.value = savedState;
    this.info.value = info;
    this.drawings.resume(memory.drawings);
    await this.#exclusively(async () => {
      if (!isChanging || !(await commands.isDocumentDirty(this.id))) return;
      // The answer tells the pages as they are.
      const now = await commands.snapshotDocument(this.id);
      this.#show([], await commands.restoreDocument(this.id, now));
      now.release();
    });
  }

  /** What is under way or waits for its turn; another promise with every piece of work. */
  get work() {
    return this.#work;
  }

  get name() {
    return fileName(this.path.value);
  }

  /**
   * The number that pictures of pages must be asked for with. There is none while a change is
   * under way: a picture made then could show the state before or after it.
   */
  get contentVersion() {
    return this.#isChanging ? undefined : this.#contentVersion;
  }

  /**
   * Carries out a command that changes the content. `arrange` tells which of the former pages
   * stand where afterwards.
   */
  change<Answer extends ChangeAnswer>(
    run: () => Promise<Answer>,
    arrange: (pages: readonly Page[], answer: Answer) => readonly Page[],
  ): Promise<Answer> {
    return this.#exclusively(() =>
      this.#changingContent(async () => {
        const before = this.pages.value;
        const snapshot = await commands.snapshotDocument(this.id);
        this.#remember(snapshot);
        const answer = await run();
        answer.undoSnapshot?.release();
        this.#history.record(contentStep(this.#state.value, snapshot, before));
        this.#show(arrange(before, answer), answer.meta);
        this.#state.value = nextNumber();
        return answer;
      }),
    );
  }

  /** The information goes into the file with the next save; `inFile` is what it holds now. */
  editInfo(changed: Partial<DocumentInfo>, inFile: DocumentInfo) {
    return this.#exclusively(async () => {
      const former = this.info.value ?? inFile;
      this.#history.record(infoStep(this.#state.value, former));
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
      const step = drawingStep(this.#state.value, this.drawings.take(change));
      const last = this.#lastDrawn;
      const ids = name && [name, ...change.map(({ id }) => id)].join();
      const isLast = last?.step === this.#history.nextUndo && !this.#history.nextRedo;
      const goesOn = isLast && last && last.ids === ids && Date.now() - last.time < together;
      if (!goesOn) this.#history.record(step);
      this.#lastDrawn = ids ? { ids, step: goesOn ? last.step : step, time: Date.now() } : undefined;
      this.#state.value = nextNumber();
    });
  }

  undo() {
    return this.#exclusively(() => this.#history.undo((step) => this.#take(step)));
  }

  redo() {
    return this.#exclusively(() => this.#history.redo((step) => this.#take(step)));
  }

  /** With `onlyIfUnchanged` it fails with `changedOnDisk` rather than replace the work of others. */
  save(path: string, onlyIfUnchanged = false) {
    void this.typed.takeOverAll();
    return this.#exclusively(async () => {
      await commands.saveDocument(this.id, path, this.info.value ?? null, onlyIfUnchanged);
      this.#savedState.value = this.#state.value;
      this.path.value = path;
    });
  }

  keepOpenFor(work: Promise<unknown>) {
    this.#users.push(work);
  }

  /** Waits for work under way, such as a save, before the document goes. */
  async close() {
    await Promise.allSettled([this.#work, ...this.#users]);
    this.#history.close();
    await commands.closePdf(this.id);
  }

  async #take(step: EditStep): Promise<EditStep> {
    const back = await this.#goTo(step);
    this.#state.value = step.state;
    return back;
  }

  async #goTo({ content, drawings, info }: EditStep): Promise<EditStep> {
    if (content) return this.#restore(content);
    if (drawings) return drawingStep(this.#state.value, this.drawings.take(drawings));
    return this.#replaceInfo(info!);
  }

  async #restore({ snapshot, pages }: Content): Promise<EditStep> {
    const now = await commands.snapshotDocument(this.id);
    const back = contentStep(this.#state.value, now, this.pages.value);
    this.#remember(now);
    await this.#changingContent(async () => {
      this.#show(pages, await commands.restoreDocument(this.id, snapshot));
    });
    this.#selectReturned(back.content!.pages);
    return back;
  }

  /** Selects the pages that an undo or redo has brought back. */
  #selectReturned(former: readonly Page[]) {
    const known = new Set(former.map(({ id }) => id));
    const returned = this.pages.value.filter(({ id }) => !known.has(id));
    // All of them, where the page numbers are not known any more.
    const isOther = returned.length === this.pages.value.length;
    if (returned.length > 0 && !isOther) this.selection.value = new Set(returned.map(({ id }) => id));
  }

  #replaceInfo(info: DocumentInfo): EditStep {
    const back = infoStep(this.#state.value, this.info.value!);
    this.info.value = info;
    return back;
  }

  #show(pages: readonly Page[], { pageSizes }: DocumentMeta) {
    const isAsExpected = pages.length === pageSizes.length;
    this.#contentVersion = nextNumber();
    this.pages.value = pageSizes.map((size, index) =>
      isAsExpected ? { ...pages[index]!, ...size } : newPage(size),
    );
    const remaining = new Set(this.pages.value.map((page) => page.id));
    this.selection.value = new Set([...this.selection.value].filter((id) => remaining.has(id)));
  }

  /** `before` is what a change that is about to begin will replace. */
  #remember(before?: KeptBytes) {
    const { past, future } = this.#history.steps;
    const memory = {
      state: this.#state.value,
      savedState: this.#savedState.value,
      info: this.info.value,
      drawings: this.drawings.recorded,
      pages: this.pages.value.map(({ id }) => id),
      past: past.map(stepMemory),
      future: future.map(stepMemory),
      isChanging: before !== undefined,
    };
    if (before) {
      // As if it had happened: a step back too many does no harm, one too few does.
      memory.past.push({ state: memory.state, snapshot: before });
      memory.future = [];
      memory.state = nextNumber();
    }
    this.memory.value = memory;
  }

  async #changingContent<T>(work: () => Promise<T>) {
    this.#isChanging = true;
    try {
      return await work();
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

export function newPage(size: { width: number; height: number }): Page {
  return { id: nextNumber(), look: nextNumber(), width: size.width, height: size.height };
}

/** Where pages stand that were not there before, or not with this look. */
export function newLooks(before: readonly Page[], after: readonly Page[]): number[] {
  const known = new Set(before.map((page) => page.look));
  return after.flatMap((page, index) => (known.has(page.look) ? [] : [index]));
}

/** The same page with another look. */
export function changedPage(page: Page): Page {
  return { ...page, look: nextNumber() };
}

export function fileName(path: string) {
  return path.slice(path.lastIndexOf('/') + 1);
}

export function folderOf(path: string) {
  return path.slice(0, Math.max(path.lastIndexOf('/'), 1));
}

/** The file's name without its ending, for names of files made from it. */
export function baseName(path: string) {
  return fileName(path).replace(/\.[^.]+$/, '');
}
