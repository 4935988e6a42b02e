import { texts } from '../language/language';
import type { OpenDocument } from './open-document';

const text = texts({
  isOlder: [
    'Your last change is not on the pages: the document was changed otherwise meanwhile.',
    'Poslednja izmena nije na stranama: dokument je u međuvremenu drugačije promenjen.',
  ],
});

/** For `inPlaceOf` of a change that is made on the pages as they were before the former one. */
export function stateToReplace(document: OpenDocument, state: number | undefined) {
  if (state !== undefined && document.state > state) throw new Error(text().isOlder);
  return state;
}
