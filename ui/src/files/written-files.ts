import { fileName } from '../documents/open-document';
import { texts } from '../language/language';
import { notify, notifyFailure } from '../widgets/notices';
import { openFiles } from './opening';

const text = texts(
  { open: 'Open', showInFolder: 'Show in folder' },
  { open: 'Otvori', showInFolder: 'Prikaži u fascikli' },
);

/** Says that a file was made, and offers the way to it. */
export function notifyWritten(message: (name: string) => string, path: string) {
  const show = {
    label: text().showInFolder,
    run: () => void window.orvan.shell.revealInFolder(path).catch(notifyFailure),
  };
  const open = { label: text().open, run: () => openFiles([path]) };
  notify(message(fileName(path)), ...(/\.pdf$/i.test(path) ? [open, show] : [show]));
}
