import { isDocumentDirty } from '../bridge/documents';
import { documents, removeDocument, showDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { previewsOf } from '../viewer/viewer-view';
import { choose, confirm } from '../widgets/confirm';
import { notifyFailure } from '../widgets/notices';
import { tasks } from '../widgets/tasks';
import { save } from './saving';
import { text } from './texts';

/** Closes the document, after a question if work would be lost. Answers false if it stays. */
export async function closeDocument(document: OpenDocument): Promise<boolean> {
  if (!(await mayEndWork(document)) || !(await mayClose(document))) return false;
  removeDocument(document);
  previewsOf(document).clear();
  await document.close();
  return true;
}

const taskOf = (document: OpenDocument) => tasks.value.find((other) => other.document === document);

/** Asks before work is lost that is still changing the document. */
async function mayEndWork(document: OpenDocument) {
  const task = taskOf(document);
  if (!task) return true;
  if (!(await confirm(text().stillChanging(task.title), text().closeAnyway))) return false;
  task.cancel?.();
  return true;
}

async function mayClose(document: OpenDocument) {
  if (!(await hasUnsavedWork(document))) return true;
  showDocument(document);
  const isNew = document.newName.value !== undefined;
  const title = isNew ? text().newTitle(document.name) : text().unsavedTitle(document.name);
  const hint = isNew ? text().newHint : text().unsavedHint;
  const answer = await choose(title, hint, text().dontSave, text().save);
  if (answer !== 'yes') return answer === 'loss';
  return mayCloseSaved(document);
}

async function mayCloseSaved(document: OpenDocument) {
  // What hinders it, or where it is to go, is asked about the document in view.
  showDocument(document);
  try {
    // What was typed meanwhile is in no file.
    return (await save(document)) && !document.typed.areThere.peek();
  } catch (failure) {
    notifyFailure(failure);
    return false;
  }
}

async function hasUnsavedWork(document: OpenDocument) {
  // Other changes take but a moment; what a task does is asked about by itself.
  if (!taskOf(document)) await document.settled();
  if (document.isUnsaved.value) return true;
  // For the engine, a document that has gone back to its saved state or forward to it has changed.
  if (document.canUndo.value || document.canRedo.value) return false;
  return isDocumentDirty(document.id).catch(() => false);
}

/** Several are asked about together: one answer is for them all. */
async function mayCloseAll() {
  const changed: OpenDocument[] = [];
  for (const document of documents.value) if (await hasUnsavedWork(document)) changed.push(document);
  if (changed.length < 2) return changed.length === 0 || mayClose(changed[0]!);
  const names = changed.map(({ name }) => name);
  const title = text().unsavedTogether(changed.length);
  const answer = await choose(title, text().unsavedHint, text().dontSave, text().saveAll, names);
  if (answer !== 'yes') return answer === 'loss';
  for (const document of changed) if (!(await mayCloseSaved(document))) return false;
  return true;
}

let isWindowClosing = false;

export function closeWindow() {
  return endProgram(() => window.orvan.shell.exit());
}

export function restartProgram() {
  return endProgram(() => {
    const placed = documents.value.filter(({ newName }) => newName.value === undefined);
    return window.orvan.shell.restart(placed.map(({ path }) => path.value));
  });
}

/** First all documents have their say, so that none closes in vain. */
async function endProgram(end: () => Promise<void>) {
  if (isWindowClosing) return;
  isWindowClosing = true;
  try {
    if (!(await mayCloseAll())) return;
    const [task] = tasks.value;
    const warning = task?.document ? text().stillChanging : text().stillWorking;
    if (task && !(await confirm(warning(task.title), text().closeAnyway))) return;
    await Promise.all(documents.value.map((document) => document.discardTemporaryFile()));
    await end();
  } finally {
    isWindowClosing = false;
  }
}
