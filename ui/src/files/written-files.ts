import { documents } from '../documents/documents';
import { fileName } from '../documents/file-names';
import { texts } from '../language/language';
import { notify, notifyFailure } from '../widgets/notices';
import { openFiles } from './opening';

const text = texts({});

/** Says that a file was made, and offers the way to it. */
export function notifyWritten(message: (name: string) => string, path: string) {
  const show = {
    label: text().showInFolder,
    run: () => void window.orvan.shell.revealInFolder(path).catch(notifyFailure),
  };
  const open = { label: text().open, run: () => openFiles([path]) };
  // A tab of that name has what stood there before, and would come up in its place.
  const isOpen = documents.peek().some((document) => document.path.peek() === path);
  const canOpen = /\.pdf$/i.test(path) && !isOpen;
  notify(message(fileName(path)), ...(canOpen ? [open, show] : [show]));
}
