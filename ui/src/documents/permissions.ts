import { type Signal, signal } from '@preact/signals';
import { failureText, forbiddenByOwner } from '../bridge/failure-text';
import { documentPermissions } from '../bridge/protect';
import { notifyFailure } from '../widgets/notices';
import type { OpenDocument } from './open-document';

type Answer = Awaited<ReturnType<typeof documentPermissions>>;
export type Permission = keyof Answer;

const answers = new WeakMap<OpenDocument, Signal<Answer | undefined>>();

/**
 * What the owner of a protected document allows to those who have not opened it with the owner's
 * password. Nothing until it is known; whoever draws with it is drawn again then.
 */
function permissionsOf(document: OpenDocument) {
  let answer = answers.get(document);
  if (!answer) {
    const coming = signal<Answer | undefined>(undefined);
    answers.set(document, (answer = coming));
    documentPermissions(document.id).then((known) => (coming.value = known), notifyFailure);
  }
  return answer.value;
}

/** Why the owner of the document stands in the way, if so. */
export function whyForbidden(document: OpenDocument, permission: Permission) {
  if (!document.encrypted) return undefined;
  return permissionsOf(document)?.[permission] === false ? failureText(forbiddenByOwner) : undefined;
}
