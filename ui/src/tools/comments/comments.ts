import { computed, signal } from '@preact/signals';
import {
  type CommentItem,
  type CommentMutation,
  type CommentThread,
  isMereDrawing,
  isWordless,
  listMarkup,
  mutateComments,
} from '../../bridge/comments';
import { author, setAuthor } from '../../documents/author';
import { changeTogether } from '../../documents/change-together';
import { contentReading } from '../../documents/content-reading';
import { ofDocument } from '../../documents/of-document';
import { type OpenDocument, type Page, changedAt } from '../../documents/open-document';
import { changeWithDrawings } from '../../drawings/annotated';
import { isComment, without } from '../../drawings/drawings';
import { clearSelection } from '../../viewer/page-tool';
import type { Rect } from '../../viewer/places';
import { confirm } from '../../widgets/confirm';
import { attempt, notify, notifyFailure, withdrawFailure } from '../../widgets/notices';
import { text } from './texts';
import {
  type NewComment,
  type Writing,
  inOrderOfPlace,
  isSame,
  itemsOf,
  nameOf,
  newItem,
  withUnsaved,
  withoutItem,
} from './unsaved';

const readingOf = contentReading(listMarkup);

/** Names what is typed among the texts of the document. */
const field = 'comment';
const isNamedByPlace = ({ id }: CommentItem) => /^p\d+i\d+$/.test(id);
const isAlike = (a: Writing | undefined, b: Writing) =>
  a?.kind === b.kind && 'item' in a && 'item' in b && isSame(a.item, b.item);

/** The comments of a document, and the one that is being written. */
export class Comments {
  /** As the document has them, mere drawings included: on the pages those answer like comments. */
  readonly marked;
  /** With what is on its way into the document: that takes a moment in a large one. */
  readonly threads;
  readonly failure;
  /** What is being typed; nothing while that is saved. */
  readonly writing;
  /** The last new one, to be seen until its page is drawn with it, which then has this look. */
  readonly arrived = signal<(NewComment & { look: number }) | undefined>(undefined);
  readonly typed;
  /** What is still being typed, as it was saved with the document meanwhile. */
  readonly saved = signal<CommentItem | undefined>(undefined);
  /** Rises when what is being written is to be shown again. */
  readonly calls = signal(0);

  #reading;
  #begun = signal<Writing | undefined>(undefined);
  #isFinishing = false;
  #saving = signal<{ words: string; end: Promise<unknown> } | undefined>(undefined);

  constructor(private document: OpenDocument) {
    this.#reading = readingOf(document);
    this.marked = computed(() => this.#reading.value.value?.threads);
    const saved = computed(() => {
      const told = this.marked.value?.filter((thread) => !isMereDrawing(thread));
      return told && [...told, ...drawnComments(document)].sort(inOrderOfPlace);
    });
    this.threads = computed(() => {
      const threads = saved.value;
      const begun = this.#begun.value;
      const words = this.#saving.value?.words;
      if (!threads || !begun) return threads;
      const others = begun.kind === 'edit' ? threads : withoutItem(threads, this.saved.value);
      if (words === undefined) return others;
      const page = 'at' in begun ? this.document.indexOf(begun.page) : begun.item.page;
      return withUnsaved(others, begun, page, words, author.value);
    });
    this.writing = computed(() => (this.#saving.value ? undefined : this.#begun.value));
    this.failure = this.#reading.failure;
    this.typed = computed(() => document.typed.of(field));
  }

  /** The new comment that the page has to show itself, typed or on its way. */
  get draft(): NewComment | undefined {
    const begun = this.#begun.value;
    return begun && 'at' in begun ? begun : undefined;
  }

  /** What is being written is finished first. If that cannot be saved, it is shown again instead. */
  async begin(writing: Writing) {
    await this.#saving.peek()?.end;
    const former = this.#begun.peek();
    if (former && !isAlike(former, writing)) await this.finish();
    if (this.typed.peek() === undefined) {
      this.saved.value = undefined;
      this.#begun.value = 'item' in writing ? { ...writing, item: this.#asItIs(writing.item) } : writing;
    }
    this.calls.value++;
  }

  /** Until it is saved, the document counts as changed; saving the document saves it too. */
  type(words: string, former: string) {
    const isAsSaved = words === former && !this.#isRenamed;
    if (words.trim() === '' || isAsSaved) this.document.typed.forget(field);
    else this.document.typed.set(field, words, this.#save);
  }

  /** Also for the comment that is being written, where that was saved with the document before. */
  typeName(name: string) {
    setAuthor(name);
    const saved = this.saved.peek();
    // A save that is under way looks at the name when it ends.
    const isOnItsWay = this.typed.peek() !== undefined && !this.document.typed.isWaiting(field);
    if (saved && !isOnItsWay) this.type(this.typed.peek() ?? saved.contents, saved.contents);
  }

  async finish() {
    if (this.typed.peek() === undefined) return this.giveUp();
    const writing = this.#begun.peek();
    this.#isFinishing = true;
    const end = this.document.typed.takeOver(field);
    this.#isFinishing = false;
    // A save of the document may have sent the words already, and leaves the writing open.
    if ((await end) && this.#begun.peek() === writing) await this.finish();
  }

  /** Ends the writing, whatever is typed. */
  giveUp() {
    this.document.typed.forget(field);
    this.#begun.value = undefined;
    this.saved.value = undefined;
  }

  /** Their answers go with them: those of others only after a question. */
  async remove(...threads: CommentThread[]) {
    const drawn = threads.flatMap(({ root }) => root.drawing ?? []);
    if (drawn.length > 0) return this.document.changeDrawings(without(drawn));
    const replies = threads.flatMap((thread) => thread.replies);
    const hasOthers = replies.some((reply) => reply.author !== author.peek());
    if (hasOthers && !(await confirm(text().removeThread, text().delete))) return;
    // From the last, as that leaves the others in their places.
    const roots = threads.map(({ root }) => root).sort((a, b) => b.annotIndex - a.annotIndex);
    await this.delete(...roots);
    // Another one may have taken the name of one that is gone.
    clearSelection();
  }

  delete(...items: CommentItem[]) {
    return attempt(this, () =>
      this.#change(items.map((item) => async () => ({ kind: 'delete', ...(await this.#now(item)) }))),
    );
  }

  /** To where `at` has its top left corner, as commands measure it. */
  move(places: { item: CommentItem; at: Rect }[]) {
    return this.#change(
      places.map(({ item, at }) => async () => {
        const { x, y } = at;
        return { kind: 'move', ...(await this.#now(item)), x, y };
      }),
    );
  }

  setDone(item: CommentItem, resolved: boolean) {
    return attempt(this, async () => {
      const { summary } = await this.#change([
        async () => ({
          kind: 'setStatus',
          ...(await this.#now(item)),
          resolved,
          author: author.peek(),
        }),
      ], item.drawing);
      const thread = summary.threads.find(({ root }) => root.id === item.id && root.page === item.page);
      if (!resolved && thread?.resolved) notify(text().stillDone);
    });
  }

  /** A new comment was saved with the document under another name than people have given since. */
  get #isRenamed() {
    const saved = this.saved.peek();
    return saved !== undefined && this.#begun.peek()?.kind !== 'edit' && (saved.author ?? '') !== author.peek();
  }

  /** Finishing may have changed its words, and made it part of the document if it was a drawing. */
  #asItIs(item: CommentItem) {
    const threads = this.marked.peek() ?? [];
    if (item.drawing === undefined) return itemsOf(threads).find((one) => isSame(one, item)) ?? item;
    if (this.document.drawings.all.peek().some(({ id }) => id === item.drawing)) return item;
    return lastOn(item.page, threads) ?? item;
  }

  #save = async (words: string) => {
    // Whoever saves the document goes on typing.
    const goesOn = !this.#isFinishing && window.document.activeElement?.closest('.comment-editor');
    const end = this.#send(words, Boolean(goesOn));
    if (!goesOn) this.#saving.value = { words, end };
    return end;
  };

  /** Answers whether the words are part of the document. */
  async #send(words: string, goesOn: boolean) {
    const writing = this.#begun.peek()!;
    const { typed } = this.document;
    const replaces = this.#isRenamed;
    const before = new Set(itemsOf(this.marked.peek() ?? []).map(nameOf));
    try {
      // Begins at once: a save of the document that comes next is to have it.
      const drawing = 'item' in writing && !this.saved.peek() ? writing.item.drawing : undefined;
      const changes = replaces
        ? this.#replacing(this.saved.peek()!, words)
        : [() => this.#mutationFor(writing, words)];
      const { summary } = await this.#change(changes, drawing);
      withdrawFailure(this, this.document);
      if (goesOn && this.#begun.peek() === writing) {
        const known = this.saved.peek() ?? (writing.kind === 'edit' ? writing.item : undefined);
        const items = itemsOf(summary.threads);
        const isNew = (item: CommentItem) => !before.has(nameOf(item));
        this.saved.value = items.find((item) => known && isSame(item, known)) ?? items.find(isNew);
        if (this.#isRenamed && !typed.isWaiting(field)) this.type(words, words);
        return true;
      }
      // It came into the document only while these words were waiting for their turn.
      if (!replaces && this.#isRenamed) await this.#change(this.#replacing(this.saved.peek()!, words));
      const page = 'at' in writing && this.document.pages.peek()[this.document.indexOf(writing.page)];
      if (page) this.arrived.value = { ...writing, look: page.look };
      this.giveUp();
      return true;
    } catch (failure) {
      notifyFailure(failure, this, this.document);
      if (!typed.isWaiting(field)) typed.set(field, words, this.#save);
      return false;
    } finally {
      this.#saving.value = undefined;
    }
  }

  async #mutationFor(writing: Writing, words: string): Promise<CommentMutation> {
    const name = author.peek();
    const saved = this.saved.peek();
    if (saved) return { kind: 'edit', ...(await this.#now(saved)), text: words };
    if ('at' in writing) {
      const page = this.document.indexOf(writing.page);
      if (page < 0) throw new Error(text().pageIsGone);
      const told = { page, text: words, author: name };
      if (writing.kind === 'highlight') return { kind: 'addHighlight', quads: writing.at, ...told };
      const { x, y } = writing.at[0]!;
      return { kind: 'addNote', x, y, ...told };
    }
    const target = await this.#now(writing.item);
    if (writing.kind === 'edit') return { kind: 'edit', ...target, text: words };
    return { kind: 'reply', ...target, text: words, author: name };
  }

  /** No change gives a comment another author: one like it takes its place, wherever that is by now. */
  #replacing(saved: CommentItem, words: string): (() => Promise<CommentMutation>)[] {
    const add = async (): Promise<CommentMutation> => {
      const { threads } = await listMarkup(this.document.id);
      const isIt = (one: CommentItem) => isSame(one, saved);
      const root = threads.find((thread) => itemsOf([thread]).some(isIt))?.root;
      if (!root) throw new Error('That comment no longer exists.');
      const told = { page: root.page, text: words, author: author.peek() };
      if (!isIt(root)) return { kind: 'reply', annotIndex: root.annotIndex, ...told };
      if (root.kind === 'highlight') return { kind: 'addHighlight', quads: root.quads, ...told };
      return { kind: 'addNote', x: root.rect.x, y: root.rect.y, ...told };
    };
    return [add, async () => ({ kind: 'delete', ...(await this.#now(saved)) })];
  }

  /**
   * Each is told when it is its turn, as others may have moved what it is about. A comment that is
   * still a `drawing` becomes part of the document with the change, which is one alone then.
   */
  async #change(changes: (() => Promise<CommentMutation>)[], drawing?: number) {
    const { document } = this;
    const commands = changes.map((tell) => async () => mutateComments(document.id, { op: await tell() }));
    const arrange = (pages: readonly Page[], answers: readonly { affectedPages: number[] }[]) =>
      changedAt(pages, answers.flatMap(({ affectedPages }) => affectedPages));
    const answer = await (drawing === undefined
      ? changeTogether(document, commands, arrange)
      : changeWithDrawings(
          document,
          commands[0]!,
          (pages, only) => arrange(pages, [only]),
          ({ id }) => id === drawing,
        ));
    const { threads } = answer.summary;
    const told = new Set(threads.map(({ root }) => nameOf(root)));
    // What is known of those that are not told of holds until they are read anew.
    const others = this.marked
      .peek()
      ?.filter((thread) => isWordless(thread) && !told.has(nameOf(thread.root)));
    this.#reading.value.value = { threads: [...threads, ...(others ?? [])] };
    return answer;
  }

  /** The drawing that has just become part of the document is the last one on its page. */
  #justLaid(id: number, threads: readonly CommentThread[]) {
    const drawing = this.document.drawings.recorded.find((one) => one.id === id);
    const page = this.document.pages.peek().findIndex((one) => one.id === drawing?.page);
    const last = lastOn(page, threads);
    if (!last) throw new Error('That comment no longer exists.');
    return { page, annotIndex: last.annotIndex };
  }

  /** Where the comment stands now. Never another one that has taken its place. */
  async #now(item: CommentItem) {
    const { threads } = await listMarkup(this.document.id);
    if (item.drawing !== undefined) return this.#justLaid(item.drawing, threads);
    const found = itemsOf(threads).find((one) => isSame(one, item));
    const isStill = found && (!isNamedByPlace(item) || found.contents === item.contents);
    if (!isStill) throw new Error('That comment no longer exists.');
    return { page: found.page, annotIndex: found.annotIndex };
  }
}

const lastOn = (page: number, threads: readonly CommentThread[]) =>
  threads
    .map(({ root }) => root)
    .filter((root) => root.page === page)
    .sort((a, b) => a.annotIndex - b.annotIndex)
    .at(-1);

export const commentsOf = ofDocument((document) => new Comments(document));

/** Highlights and texts that the window still keeps: comments like those in the document. */
function drawnComments(document: OpenDocument): CommentThread[] {
  const indices = new Map(document.pages.value.map(({ id }, index) => [id, index]));
  return document.drawings.all.value.flatMap((drawing) => {
    const { id, box, text, created } = drawing;
    const page = indices.get(drawing.page);
    if (!isComment(drawing) || page === undefined) return [];
    const root: CommentItem = {
      ...newItem(page, box, text ?? '', author.value),
      id: `drawn-${id}`,
      drawing: id,
      kind: drawing.kind === 'highlight' ? 'highlight' : 'markup',
      created: created === undefined ? null : new Date(created * 1000).toISOString(),
    };
    return [{ root, replies: [], resolved: false }];
  });
}
