import { effect, signal } from '@preact/signals';
import type { OpenDocument, Page } from '../../documents/open-document';
import type { PageText } from '../../text/page-text';
import { textOf } from '../../text/page-texts';
import { selectedText } from '../../text/text-selection';
import type { PagePoint } from '../../viewer/places';
import { type ReadWord, doubtfulWordsIn, idOf } from './doubtful-words';

/** What recognition has read somewhere on a scan, whether it is doubted or not. */
export interface RecognizedWord extends ReadWord {
  document: OpenDocument;
}

async function find(document: OpenDocument, page: Page, character: (text: PageText) => number) {
  const text = await textOf(document, page);
  const word = text?.recognizedWord(character(text));
  if (!word) return undefined;
  const { x, y, width, height } = word.rect;
  const doubtful = doubtfulWordsIn(document).at(page, x + width / 2, y + height / 2);
  return { document, ...(doubtful ?? { ...word, page, id: idOf(page, word.rect) }) };
}

export async function wordAtPoint(document: OpenDocument, { page, x, y }: PagePoint) {
  const doubtful = doubtfulWordsIn(document).at(page, x, y);
  if (doubtful) return { document, ...doubtful };
  return find(document, page, (text) => (text.isAt(x, y) ? text.nearest(x, y).character : -1));
}

/** The one that is selected, or that the right button was pressed on. */
export const wordAtHand = signal<RecognizedWord | undefined>(undefined);

effect(() => {
  const selected = selectedText.value;
  wordAtHand.value = undefined;
  if (!selected || selected.start.page !== selected.end.page) return;
  const { document, start } = selected;
  find(document, start.page, () => start.place).then(
    (word) => selectedText.peek() === selected && (wordAtHand.value = word),
    // Whoever needs the text of the page tells that it cannot be read.
    () => {},
  );
});
