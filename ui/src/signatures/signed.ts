import { type Signal, signal } from '@preact/signals';
import { isDocumentSigned } from '../bridge/documents';
import type { OpenDocument } from '../documents/open-document';
import { type Permission, whyForbidden } from '../documents/permissions';
import { notifyFailure } from '../widgets/notices';
import { text } from './texts';

const answers = new WeakMap<OpenDocument, Signal<boolean>>();

/** False until it is known; whoever draws with it is drawn again then. */
export function isSigned(document: OpenDocument) {
  let answer = answers.get(document);
  if (!answer) {
    const coming = signal(false);
    answers.set(document, (answer = coming));
    isDocumentSigned(document.id).then((signed) => (coming.value = signed), notifyFailure);
  }
  return answer.value;
}

/** The `whyOff` of tools that make another file of it, which nobody has signed. */
export function whyNotRewritten(document: OpenDocument) {
  return isSigned(document) ? text().cannotChange : undefined;
}

/** The `whyOff` of tools that change the file itself; the owner may have forbidden them. */
export function whyNotChanged(document: OpenDocument, permission: Permission = 'modify') {
  return whyNotRewritten(document) ?? whyForbidden(document, permission);
}
