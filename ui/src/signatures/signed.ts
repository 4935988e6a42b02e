import { type Signal, signal } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure } from '../widgets/notices';
import { text } from './texts';

const answers = new WeakMap<OpenDocument, Signal<boolean>>();

/** False until it is known; whoever draws with it is drawn again then. */
export function isSigned(document: OpenDocument) {
  let answer = answers.get(document);
  if (!answer) {
    const coming = signal(false);
    answers.set(document, (answer = coming));
    window.orvan.isSigned(document.id).then((signed) => (coming.value = signed), notifyFailure);
  }
  return answer.value;
}

/** The `whyOff` of tools that change the file itself. */
export function whyNotChanged(document: OpenDocument) {
  return isSigned(document) ? text().cannotChange : undefined;
}
