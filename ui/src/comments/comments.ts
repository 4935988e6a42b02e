import { computed, signal } from '@preact/signals';
import {
  type CommentItem,
  type CommentMutation,
  listComments,
  mutateComments,
} from '../bridge/comments';
import { contentReading } from '../documents/content-reading';
import { type OpenDocument, type Page, changedPage } from '../documents/open-document';
import type { Rect } from '../viewer/places';
import { attempt, notify, notifyFailure, withdrawFailure } from '../widgets/notices';
import { author } from './author';
import { text } from './texts';

const readingOf = contentReading(listComments);

/** What is being written: a note for a place, or something on a comment. */
export type Writing =
  | { kind: 'note'; page: Page; /** As commands measure it. */ at: Rect; seen: Rect }
  | { kind: 'reply' | 'edit'; item: CommentItem };

/** Names what is typed among the texts of the document. */
const field = 'comment';
const isNamedByPlace = ({ id }: CommentItem) => /^p\d+i\d+$/.test(id);

/** The comments of a document, and the one that is being written. */
export class Comments {
  readonly threads;
  readonly failure;
  /** The thread that is looked at. */
  readonly chosen = signal<string | undefined>(undefined);
  readonly writing = signal<Writing | undefined>(undefined);
  readonly isSaving = signal(false);
  readonly typed;
  /** Rises when what is being written is to be shown again. */
  readonly calls = signal(0);

  #reading;

  constructor(private document: OpenDocument) {
    this.#reading = readingOf(document);
    this.threads = computed(() => this.#reading.value.value?.threads);
    this.failure = this.#reading.failure;
    this.typed = computed(() => document.typed.of(field));
  }

  /** Nothing typed is lost for it: then that has to be saved or given up first. */
  begin(writing: Writing) {
    if (this.typed.peek() === undefined) this.writing.value = writing;
    this.calls.value++;
  }

  /** Until it is saved, the document counts as changed; saving the document saves it too. */
  type(words: string, former: string) {
    if (words.trim() === '' || words === former) this.document.typed.forget(field);
    else this.document.typed.set(field, words, this.#save);
  }

  async finish() {
    if (this.typed.peek() === undefined) this.giveUp();
    else await this.document.typed.takeOver(field);
  }

  giveUp() {
    this.document.typed.forget(field);
    this.writing.value = undefined;
  }

  delete(item: CommentItem) {
    return attempt(this, () =>
      this.#change(async () => ({ kind: 'delete', ...(await this.#now(item)) })),
    );
  }

  setDone(item: CommentItem, resolved: boolean) {
    return attempt(this, async () => {
      const { summary } = await this.#change(async () => ({
        kind: 'setStatus',
        ...(await this.#now(item)),
        resolved,
        author: author.peek(),
      }));
      const thread = summary.threads.find(({ root }) => root.id === item.id && root.page === item.page);
      if (!resolved && thread?.resolved) notify(text().stillDone);
    });
  }

  #save = async (words: string) => {
    const writing = this.writing.peek()!;
    this.isSaving.value = true;
    try {
      // Begins at once: a save of the document that comes next is to have it.
      await this.#change(() => this.#mutationFor(writing, words));
      withdrawFailure(this, this.document);
      this.writing.value = undefined;
    } catch (failure) {
      notifyFailure(failure, this, this.document);
      this.document.typed.set(field, words, this.#save);
    } finally {
      this.isSaving.value = false;
    }
  };

  async #mutationFor(writing: Writing, words: string): Promise<CommentMutation> {
    const name = author.peek();
    if (writing.kind === 'note') {
      const page = this.document.pages.peek().findIndex(({ id }) => id === writing.page.id);
      if (page < 0) throw new Error(text().pageIsGone);
      return { kind: 'addNote', page, x: writing.at.x, y: writing.at.y, text: words, author: name };
    }
    const target = await this.#now(writing.item);
    if (writing.kind === 'edit') return { kind: 'edit', ...target, text: words };
    return { kind: 'reply', ...target, text: words, author: name };
  }

  /** `tell` is asked when it is this change's turn, as others may have moved what it is about. */
  async #change(tell: () => Promise<CommentMutation>) {
    const answer = await this.document.change(
      async () => mutateComments(this.document.id, await tell()),
      (pages, { affectedPages }) =>
        pages.map((page, index) => (affectedPages.includes(index) ? changedPage(page) : page)),
    );
    this.#reading.value.value = answer.summary;
    return answer;
  }

  /** Where the comment stands now. Never another one that has taken its place. */
  async #now(item: CommentItem) {
    const { threads } = await listComments(this.document.id);
    const found = threads
      .flatMap(({ root, replies }) => [root, ...replies])
      .find(({ id, page }) => id === item.id && page === item.page);
    const isSame = found && (!isNamedByPlace(item) || found.contents === item.contents);
    if (!isSame) throw new Error('That comment no longer exists.');
    return { page: found.page, annotIndex: found.annotIndex };
  }
}

const known = new WeakMap<OpenDocument, Comments>();

export function commentsOf(document: OpenDocument) {
  let comments = known.get(document);
  if (!comments) known.set(document, (comments = new Comments(document)));
  return comments;
}
