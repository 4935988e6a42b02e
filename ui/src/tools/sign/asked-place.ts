import { signal } from '@preact/signals';
import type { OpenDocument } from '../../documents/open-document';
import { showTool } from '../../workspace/use-tool';
import type { Placement } from './signature-frame';

/** Where a document asks to be signed. The panel takes it when it opens, or at once. */
export const askedPlace = signal<{ document: OpenDocument; placement: Placement } | undefined>(undefined);

/** Opens the tool with the box at this place. */
export function signAt(document: OpenDocument, placement: Placement) {
  askedPlace.value = { document, placement };
  showTool('sign');
}
