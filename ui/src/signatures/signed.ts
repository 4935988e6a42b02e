import { signal } from '@preact/signals';
import { isDocumentSigned } from '../bridge/documents';
import { ofDocument } from '../documents/of-document';
import type { OpenDocument } from '../documents/open-document';
import { type Permission, whyForbidden } from '../documents/permissions';
import { notifyFailure } from '../widgets/notices';
import { text } from './texts';

const answerFor = ofDocument((document) => {
  const answer = signal(false);
  isDocumentSigned(document.id).then((signed) => (answer.value = signed), notifyFailure);
  return answer;
});

/** False until it is known; whoever draws with it is drawn again then. */
export const isSigned = (document: OpenDocument) => answerFor(document).value;

/** The `whyOff` of tools that make another file of it, which nobody has signed. */
export function whyNotRewritten(document: OpenDocument) {
  return isSigned(document) ? text().cannotChange : undefined;
}

/** The `whyOff` of tools that change the file itself; the owner may have forbidden them. */
export function whyNotChanged(document: OpenDocument, permission: Permission = 'modify') {
  return whyNotRewritten(document) ?? whyForbidden(document, permission);
}
