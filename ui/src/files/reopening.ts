import { openPdf } from '../bridge/documents';
import { replaceDocument } from '../documents/documents';
import { OpenDocument } from '../documents/open-document';
import { rememberFile } from '../documents/recent-files';
import { previewsOf } from '../viewer/viewer-view';
import { notifyFailure } from '../widgets/notices';

/**
 * Shows a file that was made from the document in the document's own tab, at the same place. What
 * was not saved in the former one is gone then: the new file must hold it.
 */
export async function openInTabOf(former: OpenDocument, path: string) {
  const opened = await openPdf({ path, opId: `reopen-${Date.now()}-${former.order}` });
  const document = new OpenDocument(opened, former.order);
  document.startAt(former.place);
  replaceDocument(former, document);
  rememberFile(path);
  previewsOf(former).clear();
  // Waits for the work that has made the file, which may be waiting for this.
  former.close().catch(notifyFailure);
  return document;
}
