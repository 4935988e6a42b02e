import { documentCommand } from './command';
import type { Changed } from './documents';

export interface BookmarkNode {
  title: string;
  /** Counted from 0. */
  page: number;
  children: BookmarkNode[];
}

export const listBookmarks = documentCommand<BookmarkNode[]>('list_bookmarks');

/**
 * Replaces them all. What else the file tells of an entry, such as its colour and exact place, stays
 * with those that can be recognised: so one edit at a time.
 */
export const setBookmarks = documentCommand<Changed, { bookmarks: BookmarkNode[] }>('set_bookmarks');
