import { documents } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { text } from './texts';

/** Kinds of pictures that can become pages. */
export const pictureKinds = ['jpg', 'jpeg', 'png', 'tif', 'tiff', 'bmp', 'webp'];
export const pictureFilter = () => ({ name: text().pictures, extensions: pictureKinds });

export const endsIn = (path: string, endings: readonly string[]) =>
  endings.some((ending) => path.toLowerCase().endsWith(`.${ending}`));

export const pdfFilter = () => [{ name: text().pdfFiles, extensions: ['pdf'] }];

/** Of which all pages can be taken. */
export const pageFilter = () => [{ name: text().pageFiles, extensions: ['pdf', ...pictureKinds] }];

export async function chooseFiles(options: OpenDialogOptions): Promise<string[]> {
  return (await window.orvan.shell.openDialog(options)) ?? [];
}

export async function chooseFolder(): Promise<string | undefined> {
  return (await chooseFiles({ directory: true }))[0];
}

/**
 * The dialog itself completes the name and asks before a file is replaced. `own` is the document
 * whose file may be.
 */
export async function choosePdfToWrite(
  defaultPath: string,
  own?: OpenDocument,
  title?: string,
): Promise<string | undefined> {
  const path = await window.orvan.shell.saveDialog({ title, defaultPath, filters: pdfFilter() });
  if (!path) return undefined;
  refuseOpenFiles([path], own);
  return path;
}

/** Whoever saves such a document later would replace what is written now. */
export function refuseOpenFiles(paths: readonly string[], own?: OpenDocument) {
  const open = documents.value.find(
    (document) => document !== own && paths.includes(document.path.value),
  );
  if (open) throw text().isOpen(open.name);
}
