import { extractPages } from '../bridge/pages';
import { type OpenDocument, baseName, folderOf } from '../documents/open-document';
import { choosePdfToWrite } from './file-dialogs';
import { openFiles } from './opening';
import { text } from './texts';

/**
 * All pages as a new file, which can be changed; a signed one can't be without harm. Answers false
 * when the user gave up choosing a name.
 */
export async function saveUnsignedCopy(document: OpenDocument) {
  const source = document.path.value;
  const name = text().unsignedName(baseName(source));
  const path = await choosePdfToWrite(`${folderOf(source)}/${name}.pdf`);
  if (!path) return false;
  await extractPages(document.id, [...document.pages.value.keys()], path);
  await openFiles([path]);
  return true;
}
