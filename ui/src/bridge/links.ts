import type { Rect } from './boxes';
import { documentCommand } from './command';
import type { Changed } from './documents';

/** A link to an address outside the document. */
export interface Link {
  /** Among those of its page. */
  index: number;
  /** In fractions of the media box, before the page is turned. */
  rect: Rect;
  url: string;
}

export const listLinksPages = documentCommand<[page: number, links: Link[]][], { pages: number[] }>(
  'list_links_pages',
);

/** Only http, https and mailto are taken. */
export const addLink = documentCommand<Changed, { page: number; rect: Rect; url: string }>('add_link');

export const removeLink = documentCommand<Changed, { page: number; index: number }>('remove_link');
