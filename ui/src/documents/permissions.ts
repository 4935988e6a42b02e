import { signal } from '@preact/signals';
import { failureText, forbiddenByOwner } from '../bridge/failure-text';
import { documentPermissions } from '../bridge/protect';
import { notifyFailure } from '../widgets/notices';
import { ofDocument } from './of-document';
import type { OpenDocument } from './open-document';

type Answer = Awaited<ReturnType<typeof documentPermissions>>;
export type Permission = keyof Answer;

/**
 * What the owner of a protected document allows to those who have not opened it with the owner's
 * password. Nothing until it is known; whoever draws with it is drawn again then.
 */
const permissionsOf = ofDocument((document) => {
  const answer = signal<Answer | undefined>(undefined);
  documentPermissions(document.id).then((known) => (answer.value = known), notifyFailure);
  return answer;
});

/** Why the owner of the document stands in the way, if so. */
export function whyForbidden(document: OpenDocument, permission: Permission) {
  if (!document.encrypted) return undefined;
  return permissionsOf(document).value?.[permission] === false ? failureText(forbiddenByOwner) : undefined;
}
