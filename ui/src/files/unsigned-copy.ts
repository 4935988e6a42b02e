import { extractPages } from '../bridge/pages';
import type { OpenDocument } from '../documents/open-document';
import { whatIsUnmarked } from '../signatures/left-behind';
import { warn } from '../widgets/notices';
import { choosePdfToWrite } from './file-dialogs';
import { openFiles } from './opening';
import { text } from './texts';
import { writeNamed } from './writing';

/** All pages as a new file, which can be changed; a signed one can't be without harm. */
export async function saveUnsignedCopy(document: OpenDocument): Promise<void> {
  const name = text().unsignedName(document.baseName);
  const path = await choosePdfToWrite(document.beside(`${name}.pdf`));
  if (!path) return;
  const hint = whatIsUnmarked(document);
  const pages = [...document.pages.value.keys()];
  const write = () => extractPages(document.id, { indices: pages, outputPath: path, unsigned: true });
  await writeNamed(path, write, () => saveUnsignedCopy(document));
  await openFiles([path]);
  if (hint) warn(hint);
}
