import { documents } from '../documents/documents';
import { type OpenDocument, fileName } from '../documents/open-document';
import { rememberFile } from '../documents/recent-files';
import { notify, withdrawFailure } from '../widgets/notices';
import { choosePdfToWrite } from './file-dialogs';
import { text } from './texts';
import { writeNamed } from './writing';

export async function save(document: OpenDocument) {
  await write(document, document.path.value);
}

/** Answers false when the user gave up choosing a name. */
export async function saveAs(document: OpenDocument) {
  const path = await choosePdfToWrite(document.path.value);
  if (!path) return false;
  const isOpenElsewhere = documents.value.some(
    (other) => other !== document && other.path.value === path,
  );
  if (isOpenElsewhere) throw text().openElsewhere(fileName(path));
  await write(document, path);
  rememberFile(path);
  return true;
}

async function write(document: OpenDocument, path: string) {
  const about = `saving ${document.id}`;
  await writeNamed(path, () => document.save(path), () => saveAs(document), about);
  withdrawFailure(about, document);
  notify(text().saved(document.name));
}
