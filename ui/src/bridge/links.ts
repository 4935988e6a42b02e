import type { Rect } from './boxes';
import { command } from './command';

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
>('list_links_pages', (documentId, pages) => ({ documentId, pages }));
