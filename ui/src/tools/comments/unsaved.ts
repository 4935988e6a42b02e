import type { CommentItem, CommentThread } from '../../bridge/comments';
import type { Page } from '../../documents/open-document';
import { type Rect, around } from '../../viewer/places';

/** A new comment: a note, or one on the lines of text that it highlights. */
export interface NewComment {
  kind: 'note' | 'highlight';
  page: Page;
  /** As commands measure it: one area for a note, one for each line of text. */
  at: readonly Rect[];
  seen: readonly Rect[];
}

export type Writing = NewComment | { kind: 'reply' | 'edit'; item: CommentItem };

/** Stands for the `id` of a comment that is on its way into the document. */
export const unsavedId = 'unsaved';

export function newItem(page: number, rect: Rect, contents: string, author: string): CommentItem {
  return {
    id: unsavedId,
    page,
    annotIndex: -1,
    kind: 'note',
    rect,
    quads: [],
    contents,
    author,
    created: new Date().toISOString(),
    modified: null,
    hasAppearance: false,
    color: null,
  };
}

const standsBefore = ({ root: a }: CommentThread, b: CommentItem) =>
  (a.page - b.page || a.rect.y - b.rect.y || a.rect.x - b.rect.x) <= 0;

/** The threads as they will be told once `words` are part of the document. */
export function withUnsaved(
  threads: readonly CommentThread[],
  writing: Writing,
  /** Where the page of a new thread stands now. */
  page: number,
  words: string,
  author: string,
): readonly CommentThread[] {
  if ('at' in writing) {
    const root = newItem(page, around(writing.at), words, author);
    const place = threads.filter((thread) => standsBefore(thread, root)).length;
    return threads.toSpliced(place, 0, { root, replies: [], resolved: false });
  }
  const { kind, item } = writing;
  const isIt = (other: CommentItem) => other.id === item.id && other.page === item.page;
  if (kind === 'edit') {
    const edited = (one: CommentItem) => (isIt(one) ? { ...one, contents: words } : one);
    return threads.map((thread) => ({
      ...thread,
      root: edited(thread.root),
      replies: thread.replies.map(edited),
    }));
  }
  return threads.map((thread) =>
    isIt(thread.root)
      ? { ...thread, replies: [...thread.replies, newItem(item.page, item.rect, words, author)] }
      : thread,
  );
}

/** While it is still being typed, it is to be seen there only. */
export function withoutItem(
  threads: readonly CommentThread[],
  item: CommentItem | undefined,
): readonly CommentThread[] {
  if (!item) return threads;
  const isOther = ({ id, page }: CommentItem) => id !== item.id || page !== item.page;
  return threads
    .filter(({ root }) => isOther(root))
    .map((thread) => ({ ...thread, replies: thread.replies.filter(isOther) }));
}
