import { signal } from '@preact/signals';
import type { OpenDocument, Page } from '../documents/open-document';
import type { Rect } from '../viewer/places';
import { showTool } from '../workspace/use-tool';

/** Where the signature will be seen, on the page as displayed. */
export interface Placement {
  page: Page;
  rect: Rect;
}

/** Where a document asks to be signed. The panel takes it when it opens, or at once. */
export const askedPlace = signal<{ document: OpenDocument; placement: Placement } | undefined>(undefined);

/** Opens the tool with the box at this place. */
export function signAt(document: OpenDocument, placement: Placement) {
  askedPlace.value = { document, placement };
  showTool('sign');
}
