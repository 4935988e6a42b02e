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
  };
}

export const itemsOf = (threads: readonly CommentThread[]) =>
  threads.flatMap(({ root, replies }) => [root, ...replies]);

export const nameOf = ({ page, id }: CommentItem) => `${page} ${id}`;
export const isSame = (a: CommentItem, b: CommentItem) => nameOf(a) === nameOf(b);

export const inOrderOfPlace = ({ root: a }: CommentThread, { root: b }: CommentThread) =>
  a.page - b.page || a.rect.y - b.rect.y || a.rect.x - b.rect.x;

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
    return [...threads, { root, replies: [], resolved: false }].sort(inOrderOfPlace);
  }
  const { kind, item } = writing;
  if (kind === 'edit') {
    const edited = (one: CommentItem) => (isSame(one, item) ? { ...one, contents: words } : one);
    return threads.map((thread) => ({
      ...thread,
      root: edited(thread.root),
      replies: thread.replies.map(edited),
    }));
  }
  return threads.map((thread) =>
    isSame(thread.root, item)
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
  const isOther = (one: CommentItem) => !isSame(one, item);
  return threads
    .filter(({ root }) => isOther(root))
    .map((thread) => ({ ...thread, replies: thread.replies.filter(isOther) }));
}
