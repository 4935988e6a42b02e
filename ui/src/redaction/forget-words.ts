import type { OpenDocument } from '../documents/open-document';
import { searchIn } from '../search/search';
import { forgetTexts } from '../text/page-texts';
import { redactSearchIn } from './redact-search';

/** What the window has read of the document, after words were removed from it for good. */
export function forgetWords(document: OpenDocument) {
  forgetTexts(document);
  redactSearchIn(document).forget();
  const search = searchIn(document);
  // An open one searches anew by itself.
  if (!search.isOpen.peek()) search.results.value = undefined;
}
