import { changedOnDisk } from '../bridge/failure-text';
import type { OpenDocument } from '../documents/open-document';
import { rememberFile } from '../documents/recent-files';
import { choose } from '../widgets/confirm';
import { notify, withdrawFailure } from '../widgets/notices';
import { choosePdfToWrite } from './file-dialogs';
import { text } from './texts';
import { writeNamed } from './writing';

/** Answers false when the user would rather not replace a file that has changed meanwhile. */
export async function save(document: OpenDocument): Promise<boolean> {
  const path = document.path.value;
  if (await write(document, path, true)) return true;
  const title = text().changedTitle(document.name);
  const answer = await choose(title, text().changedHint, text().replace, text().saveAs);
  if (answer === 'loss') return write(document, path);
  return answer === 'yes' && saveAs(document);
}

/** Answers false when the user gave up choosing a name. */
export async function saveAs(document: OpenDocument): Promise<boolean> {
  const path = await choosePdfToWrite(document.path.value, document);
  if (!path) return false;
  await write(document, path);
  rememberFile(path);
  return true;
}

/** Answers false when the file has changed and was to be spared then. */
async function write(document: OpenDocument, path: string, onlyIfUnchanged = false) {
  let isSpared = false;
  const writeIt = () =>
    document.save(path, onlyIfUnchanged).catch((failure) => {
      if (failure !== changedOnDisk) throw failure;
      isSpared = true;
    });
  const about = `saving ${document.id}`;
  await writeNamed(path, writeIt, () => saveAs(document), about);
  if (isSpared) return false;
  withdrawFailure(about, document);
  notify(text().saved(document.name));
  return true;
}
