import { isFailure } from '../../bridge/failure-text';
import { type HiddenCategory, type HiddenFinding, findHiddenData, removeHidden } from '../../bridge/redaction';
import { type OpenDocument, changedPage } from '../../documents/open-document';
import { changeWithDrawings } from '../../drawings/annotated';
import { forgetWords } from '../../redaction/forget-words';

/** What the document would carry if it were saved now; without a detail for what no file has yet. */
export async function readHidden(document: OpenDocument): Promise<HiddenFinding[]> {
  const findings = await findHiddenData(document.id);
  const isInfoTyped = Object.values(document.info.peek() ?? {}).some(Boolean);
  return findings.map((finding) =>
    finding.category === 'metadata' && finding.count === 0 && isInfoTyped
      ? { ...finding, count: 1, detail: '' }
      : finding,
  );
}

/** Whether a removal may have failed for this category: the failure tells no more than what it met. */
export function mayRefuse(failure: unknown, category: HiddenCategory) {
  if (isFailure(failure, 'LayersNotRemoved')) return category === 'hiddenLayers';
  const isOfContent = category === 'hiddenText' || category === 'deletedOrCroppedContent';
  return isOfContent && isFailure(failure, 'PageNotRead');
}

const noInfo = { title: '', author: '', subject: '', keywords: '' };

/** One step to undo. */
export async function removeFound(document: OpenDocument, categories: readonly HiddenCategory[]) {
  // Every save sends what was typed, which would bring it back.
  const info = categories.includes('metadata') && !document.encrypted ? noInfo : undefined;
  await changeWithDrawings(
    document,
    async () => ({ ...(await removeHidden(document.id, { categories })), info }),
    (pages) => pages.map(changedPage),
  );
  forgetWords(document);
}
