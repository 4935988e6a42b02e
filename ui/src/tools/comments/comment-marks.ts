import { computed, signal } from '@preact/signals';
import { type CommentItem, type CommentThread, isMereDrawing, isWordless } from '../../bridge/comments';
import { ofDocument } from '../../documents/of-document';
import type { OpenDocument, Page } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import { select } from '../../viewer/page-tool';
import {
  type PagePlace,
  type Rect,
  framedRect,
  knownPlaces,
  placeTold,
  seenPoints,
  seenRect,
} from '../../viewer/places';
import { type Thing, ThingSelection, type Things } from '../../viewer/thing-selection';
import { attempt } from '../../widgets/notices';
import { showTool } from '../../workspace/use-tool';
import { type Comments, commentsOf } from './comments';
import { text } from './texts';

/** What stands for a thread on its page. */
export interface CommentMark extends Thing<string> {
  thread: CommentThread;
  /** Each line of text that it marks, or its whole area. */
  lines: readonly Rect[];
  /**
   * What is drawn with a pen, as a line or an ellipse answers along its strokes, and a turned picture within
   * its corners: x y x y ... of the page.
   */
  strokes: readonly (readonly number[])[];
  /** It has been moved: until the page is drawn with this look, its picture shows the old place. */
  movedLook?: number;
}

/** Arrow keys that follow one another within this time, in milliseconds, make one step. */
const pause = 500;

export const keyOf = (document: OpenDocument, { page, id }: CommentItem) =>
  `${document.pages.value[page]?.id} ${id}`;

const isSame = (a: Rect, b: Rect) => Math.hypot(a.x - b.x, a.y - b.y) < 1e-6;

/** The marks of a document's threads, which can be selected, moved and deleted. */
export class CommentMarks {
  readonly selection = computed(
    () => new ThingSelection(whyNotChanged(this.document, 'annotate') ? this.#readable : this.#changeable),
  );
  /** Those that are somewhere else now than the document has them. */
  readonly moved = signal<ReadonlyMap<string, Rect>>(new Map());
  readonly all = signal<readonly CommentMark[]>([]);

  #called = signal<string | undefined>(undefined);
  #calling = { clear: () => (this.#called.value = undefined) };
  #comments: Comments;
  /** On their way into the document, as long as changes are under way. */
  #sent = new Map<string, Rect>();
  #underWay = 0;
  #isDragged = false;
  #stopWaiting = () => {};

  constructor(private document: OpenDocument) {
    this.#comments = commentsOf(document);
    const listed = (threads: readonly CommentThread[]) =>
      threads.map((thread) => [thread.root.page, thread] as const);
    placeTold(document, this.#comments.marked, listed, (found) => {
      this.all.value = found.map((one) => this.#markOf(...one));
      if (this.#underWay === 0) this.#forgetSent();
    });
  }

  /** The thread that is looked at: its mark is selected, or it was called up in the list. */
  get chosen(): string | undefined {
    const { keys } = this.selection.value;
    return keys.value.size === 1 ? [...keys.value][0] : this.#called.value;
  }

  /** Shows which one it is, without selecting it: arrows are to scroll and not to move it. */
  call(key: string) {
    select(this.#calling);
    this.#called.value = key;
  }

  /** The one that is selected alone, if its words can be changed. */
  get editable(): string | undefined {
    const keys = this.selection.value.keys.value;
    return keys.size === 1 && !whyNotChanged(this.document, 'annotate') ? [...keys][0] : undefined;
  }

  /** It is a drawing that says nothing yet. */
  isWordless(key: string) {
    const thread = this.#find(key)?.thread;
    return thread !== undefined && isWordless(thread);
  }

  edit(key: string) {
    const root = this.#find(key)?.thread.root;
    if (!root) return;
    showTool('comments');
    void this.#comments.begin({ kind: 'edit', item: root });
  }

  #find(key: string) {
    return this.all.peek().find((mark) => mark.key === key);
  }

  #markOf(thread: CommentThread, page: Page, place: PagePlace): CommentMark {
    const { root } = thread;
    const key = keyOf(this.document, root);
    const rect = seenRect(place, 'media', root.rect);
    const lines = root.quads.map((quad) => seenRect(place, 'media', quad));
    const strokes = (root.strokes ?? []).map((points) => seenPoints(place, 'media', points));
    const movedLook = this.#sent.has(key) ? page.look : this.#find(key)?.movedLook;
    return { key, page, rect, lines: lines.length > 0 ? lines : [rect], strokes, thread, movedLook };
  }

  #forgetSent() {
    const moved = [...this.moved.peek()].filter(([key, rect]) => this.#sent.get(key) !== rect);
    this.#sent.clear();
    this.moved.value = new Map(moved);
  }

  #readable: Things<string> = {
    all: () => {
      const moved = this.moved.value;
      return this.all.value.map((mark) => ({ ...mark, rect: moved.get(mark.key) ?? mark.rect }));
    },
    label: (key) => {
      const { thread } = this.#find(key)!;
      if (isMereDrawing(thread)) return text().drawing;
      const { author, contents } = thread.root;
      return text().markOf(author || text().nameless, contents);
    },
    hasFixedSize: () => true,
  };

  #changeable: Things<string> = {
    ...this.#readable,
    open: (key) => this.edit(key),
    delete: (keys) => {
      const threads = keys.flatMap((key) => this.#find(key)?.thread ?? []);
      return this.#comments.remove(...threads);
    },
    place: (things, isDone) => {
      const isDragged = this.#isDragged;
      this.#isDragged = !isDone;
      this.moved.value = new Map([
        ...this.moved.peek(),
        ...things.map(({ key, rect }) => [key, rect] as const),
      ]);
      if (!isDone) return;
      if (isDragged) this.#send();
      else this.#sendAfterKeys();
    },
  };
  /** At the latest when another key is pressed: undoing and saving are to find it done. */
  #sendAfterKeys() {
    this.#stopWaiting();
    const events = new AbortController();
    const options = { signal: events.signal, capture: true };
    const timer = setTimeout(() => this.#send(), pause);
    addEventListener('keydown', ({ key }) => /^(Arrow|Shift)/.test(key) || this.#send(), options);
    addEventListener('pointerdown', () => this.#send(), options);
    this.#stopWaiting = () => {
      clearTimeout(timer);
      events.abort();
    };
  }

  #send() {
    this.#stopWaiting();
    const places = knownPlaces(this.document).peek();
    const moves: { item: CommentItem; at: Rect }[] = [];
    const stay = new Map(this.moved.peek());
    for (const [key, rect] of this.moved.peek()) {
      const sent = this.#sent.get(key);
      if (sent === rect) continue;
      const mark = this.#find(key);
      const place = mark && places.get(mark.page.look);
      if (!place || isSame(sent ?? mark.rect, rect)) {
        stay.delete(key);
        continue;
      }
      this.#sent.set(key, rect);
      moves.push({ item: mark.thread.root, at: framedRect(place, 'media', rect) });
    }
    this.moved.value = stay;
    if (moves.length === 0) return;
    void attempt(this, async () => {
      this.#underWay++;
      try {
        await this.#comments.move(moves);
      } catch (failure) {
        this.#forgetSent();
        throw failure;
      } finally {
        this.#underWay--;
      }
    });
  }
}

export const commentMarksOf = ofDocument((document) => new CommentMarks(document));
