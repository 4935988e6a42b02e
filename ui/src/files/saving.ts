import { changedOnDisk, signedDocument } from '../bridge/failure-text';
import { type OpenDocument, fileName } from '../documents/open-document';
import { rememberFile } from '../documents/recent-files';
import { choose } from '../widgets/confirm';
import { notify, withdrawFailure } from '../widgets/notices';
import { choosePdfToWrite } from './file-dialogs';
import { text } from './texts';
import { writeNamed } from './writing';

/** A signed document is never written over: what was drawn on it goes into a copy. */
async function needsCopy(document: OpenDocument) {
  return document.drawings.all.peek().length > 0 && window.orvan.isSigned(document.id);
}

/** Nor is a file of which something is missing, unless the user chooses it: more may be rescued from it. */
async function proposedName(document: OpenDocument, hasDrawings: boolean) {
  const { baseName } = document;
  if (document.path.value !== document.openedFrom) return baseName;
  if (hasDrawings) return text().withDrawings(baseName);
  return (await window.orvan.missingPart(document.id)) ? text().copyName(baseName) : baseName;
}

/** Answers false when the user would rather not replace a file that has changed meanwhile. */
export async function save(document: OpenDocument): Promise<boolean> {
  if (document.newName.value !== undefined) return saveAs(document);
  const path = document.path.value;
  const isSpared = async () => (await needsCopy(document)) || window.orvan.missingPart(document.id);
  if (path === document.openedFrom && (await isSpared())) return saveAs(document);
  if (await write(document, path, true)) return true;
  const title = text().changedTitle(document.name);
  const answer = await choose(title, text().changedHint, text().replace, text().saveAs);
  if (answer === 'loss') return write(document, path);
  return answer === 'yes' && saveAs(document);
}

/** Answers false when the user gave up choosing a name. */
export async function saveAs(document: OpenDocument): Promise<boolean> {
  const { openedFrom } = document;
  const isCopy = await needsCopy(document);
  // Nothing can be added to it without its password being lost or its signatures broken.
  if (isCopy && document.encrypted) throw signedDocument;
  const name = await proposedName(document, isCopy);
  const path = await choosePdfToWrite(document.beside(`${name}.pdf`), document);
  if (!path) return false;
  if (isCopy && path === openedFrom) throw text().staysSigned(fileName(path));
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
