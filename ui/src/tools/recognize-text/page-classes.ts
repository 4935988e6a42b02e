import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { type PageClass, ocrPageClass } from '../../bridge/ocr';
import { ofDocument } from '../../documents/of-document';
import type { OpenDocument, Page } from '../../documents/open-document';
import { notifyFailure } from '../../widgets/notices';

/** By the look of the page. */
const known = ofDocument(() => new Map<number, PageClass>());

/** What the page holds; nothing when it has changed or gone before that was known. */
export async function classOf(document: OpenDocument, { look }: Page) {
  const place = () => document.pages.peek().findIndex((page) => page.look === look);
  const ask = () => ocrPageClass(document.id, { page: place() });
  const found = known(document).get(look) ?? (await document.whatHolds(ask, () => place() >= 0));
  if (found) known(document).set(look, found);
  return found;
}

/** Whether people look at a scan without text; false until that is known. */
export function useIsScan(document: OpenDocument) {
  const scan = useSignal<Page | undefined>(undefined);
  const page = document.pages.value[document.currentPage.value];
  useEffect(() => {
    if (!page) return;
    classOf(document, page).then((found) => found === 'imageOnly' && (scan.value = page), notifyFailure);
  }, [document, page?.look]);
  return page !== undefined && scan.value?.look === page.look;
}
