import { type PageClass, ocrPageClass } from '../../bridge/ocr';
import { ofDocument } from '../../documents/of-document';
import type { OpenDocument, Page } from '../../documents/open-document';

/** By the look of the page. */
const known = ofDocument(() => new Map<number, PageClass>());

/** What the page holds; nothing when it has changed or gone before that was known. */
export async function classOf(document: OpenDocument, page: Page): Promise<PageClass | undefined> {
  const classes = known(document);
  const former = classes.get(page.look);
  if (former) return former;
  // While a change is under way, the answer could tell the state before or after it.
  while (document.contentVersion === undefined) await document.work;
  const version = document.contentVersion;
  const index = document.pages.peek().findIndex(({ look }) => look === page.look);
  if (index < 0) return undefined;
  const found = await ocrPageClass(document.id, { page: index });
  if (document.contentVersion !== version) return undefined;
  classes.set(page.look, found);
  return found;
}
