import type { OpenDocument } from '../../documents/open-document';
import { tasks } from '../../widgets/tasks';

/** What is typed for a new comment waits for its field, which waits for the comment before it. */
export function keepKeysUntil(document: OpenDocument, opened: Promise<unknown>) {
  // Long work, such as recognition, lets nothing be written until it has ended.
  if (!tasks.peek().some((task) => task.document === document)) keysWaitFor(opened);
  return opened;
}
