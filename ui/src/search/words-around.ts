import type { FindMatch } from '../bridge/text';
import type { OpenDocument } from '../documents/open-document';
import { textOf } from '../text/page-texts';
import { useAnswer } from '../widgets/answer';
import type { Results } from './results';

/** Characters around the words. */
const before = 30;
const after = 100;

interface Words {
  before: string;
  found: string;
  after: string;
}

/** A found place as people recognise it; none until its page is read. */
export function useWordsAround(document: OpenDocument, results: Results | undefined, index: number) {
  return useAnswer(() => {
    const match = results?.match(index);
    return match && wordsAround(document, results!, match);
  }, [results, index]);
}

async function wordsAround(document: OpenDocument, results: Results, match: FindMatch): Promise<Words> {
  const page = results.pages[match.page]!;
  const pageText = await textOf(document, page);
  const found = pageText?.stretchOf(match);
  if (!pageText || !found) {
    // Typed onto the page: nothing stands around it.
    return { before: '', found: results.query.words, after: '' };
  }
  const { start, end } = pageText.paragraphAt(found.start)!;
  const slice = (from: number, to: number) =>
    pageText.slice({ start: Math.max(from, start), end: Math.min(to, end) }).replace(/\s+/g, ' ');
  return {
    // Begins with a whole word.
    before: slice(found.start - before, found.start).replace(found.start - before > start ? /^\S*/ : '', ''),
    found: slice(found.start, found.end),
    after: slice(found.end, found.end + after),
  };
}
