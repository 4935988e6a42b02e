import { extractTextLayout } from '../bridge/text';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument, Page } from '../documents/open-document';
import { PageText } from './page-text';

/** So many pages are kept; the others are asked for again, which takes some milliseconds. */
const mostKept = 60;

/** By the look of the page: a page that changes is another one here. The last used is the last. */
const known = ofDocument(() => new Map<number, Promise<PageText | undefined>>());

/** The text of a page; none when the page has changed or gone before it came. */
export function textOf(document: OpenDocument, page: Page): Promise<PageText | undefined> {
  const texts = known(document);
  const text = texts.get(page.look) ?? read(document, page);
  texts.delete(page.look);
  texts.set(page.look, text);
  // What has failed, or came too late, is asked for again.
  text.then(
    (come) => come ?? texts.delete(page.look),
    () => texts.delete(page.look),
  );
  for (const look of texts.keys()) {
    if (texts.size <= mostKept) break;
    texts.delete(look);
  }
  return text;
}

/** What was kept of earlier states goes too. */
export function forgetTexts(document: OpenDocument) {
  known(document).clear();
}

async function read(document: OpenDocument, page: Page) {
  const place = () => document.pages.peek().findIndex(({ look }) => look === page.look);
  const layout = await document.whatHolds(
    () => extractTextLayout(document.id, place()),
    () => place() >= 0,
  );
  return layout && new PageText(layout.blocks, page.width / page.height);
}
