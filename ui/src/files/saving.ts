import { isDocumentSigned, missingPart } from '../bridge/documents';
import { isFailure, signedDocument } from '../bridge/failure-text';
import { fileName } from '../documents/file-names';
import type { OpenDocument } from '../documents/open-document';
import { rememberFile } from '../documents/recent-files';
import { marksOf } from '../redaction/marks';
import { text as markText } from '../redaction/texts';
import { choose } from '../widgets/confirm';
import { notify, warn, withdrawFailure, withdrawNews } from '../widgets/notices';
import { choosePdfToWrite } from './file-dialogs';
import { text } from './texts';
import { writeNamed } from './writing';

/** A signed document is never written over: what was drawn on it goes into a copy. */
async function needsCopy(document: OpenDocument) {
  return document.drawings.all.peek().length > 0 && isDocumentSigned(document.id);
}

/** Nor is a file of which something is missing, unless the user chooses it: more may be rescued from it. */
async function proposedName(document: OpenDocument, hasDrawings: boolean) {
  const { baseName } = document;
  if (document.path.value !== document.openedFrom) return baseName;
  if (hasDrawings) return text().withDrawings(baseName);
  return (await missingPart(document.id)) ? text().copyName(baseName) : baseName;
}

/**
 * Answers whether all is in the file now: not when the user would rather not replace one that has
 * changed meanwhile, nor when something typed was refused.
 */
export async function save(document: OpenDocument): Promise<boolean> {
  if (document.newName.value !== undefined) return saveAs(document);
  const path = document.path.value;
  const isSpared = async () => (await needsCopy(document)) || missingPart(document.id);
  if (path === document.openedFrom && (await isSpared())) return saveAs(document);
  const written = await write(document, path, true);
  if (written !== 'spared') return written === 'whole';
  const title = text().changedTitle(document.name);
  const answer = await choose(title, text().changedHint, text().replace, text().saveAs);
  if (answer === 'loss') return (await write(document, path)) === 'whole';
  return answer === 'yes' && saveAs(document);
}

/** Answers false when the user gave up choosing a name, or something typed was refused. */
export async function saveAs(document: OpenDocument): Promise<boolean> {
  const { openedFrom } = document;
  const isCopy = await needsCopy(document);
  // Nothing can be added to it without its password being lost or its signatures broken.
  if (isCopy && document.encrypted)
    throw Object.assign(new Error(signedDocument), { code: 'SignedDocumentReadOnly' });
  const name = await proposedName(document, isCopy);
  const path = await choosePdfToWrite(document.beside(`${name}.pdf`), document);
  if (!path) return false;
  if (isCopy && path === openedFrom) throw text().staysSigned(fileName(path));
  const written = await write(document, path);
  rememberFile(path);
  return written === 'whole';
}

/** "spared" is a file that has changed, and was not to be replaced then. */
type Written = 'whole' | 'withoutTyped' | 'spared';

async function write(document: OpenDocument, path: string, onlyIfUnchanged = false) {
  const writeIt = async (): Promise<Written> => {
    try {
      return (await document.save(path, onlyIfUnchanged)) ? 'whole' : 'withoutTyped';
    } catch (failure) {
      if (!isFailure(failure, 'ChangedOnDisk')) throw failure;
      return 'spared';
    }
  };
  const about = `saving ${document.id}`;
  const written = await writeNamed(path, writeIt, () => saveAs(document), about);
  if (written === 'spared') return written;
  withdrawFailure(about, document);
  tellOfSaving(document, written === 'whole');
  return written;
}

const lastSaid = new WeakMap<OpenDocument, string>();

/** In place of what was said of the save before. */
function tellOfSaving(document: OpenDocument, isWhole: boolean) {
  const { name } = document;
  const marked = marksOf(document).countPlaces();
  const saved = isWhole ? text().saved(name) : text().savedWithoutTyped(name);
  // Whoever sends the file now may believe that they are blacked out.
  const message = marked > 0 ? `${saved} ${markText().stillMarked(marked)}` : saved;
  const former = lastSaid.get(document);
  if (former !== undefined) withdrawNews(former);
  lastSaid.set(document, message);
  if (isWhole && marked === 0) notify(message);
  else warn(message);
}
