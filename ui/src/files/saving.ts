import { documents } from '../documents/documents';
import { type OpenDocument, fileName } from '../documents/open-document';
import { rememberFile } from '../documents/recent-files';
import { notify } from '../widgets/notices';
import { choosePdfToWrite } from './file-dialogs';
import { text } from './texts';

export async function save(document: OpenDocument) {
  await document.save(document.path.value);
  notify(text().saved(document.name));
}

/** Answers false when the user gave up choosing a name. */
export async function saveAs(document: OpenDocument) {
  const path = await choosePdfToWrite(document.path.value);
  if (!path) return false;
  const isOpenElsewhere = documents.value.some(
    (other) => other !== document && other.path.value === path,
  );
  if (isOpenElsewhere) throw text().openElsewhere(fileName(path));
  await document.save(path);
  rememberFile(path);
  notify(text().saved(document.name));
  return true;
}
