import type { Rect } from './boxes';
import { command } from './command';
import type { Changed } from './documents';

/** A link to an address outside the document. */
export interface Link {
  /** Among those of its page. */
  index: number;
  /** In fractions of the media box, before the page is turned. */
  rect: Rect;
  url: string;
}

export const listLinksPages = command<
  [documentId: string, pages: number[]],
  [page: number, links: Link[]][]
>('list_links_pages', 'documentId', 'pages');

/** Only http, https and mailto are taken. */
export const addLink = command<
  [documentId: string, page: number, rect: Rect, url: string],
  Changed
>('add_link', 'documentId', 'page', 'rect', 'url');

export const removeLink = command<[documentId: string, page: number, index: number], Changed>(
  'remove_link',
  'documentId',
  'page',
  'index',
);
