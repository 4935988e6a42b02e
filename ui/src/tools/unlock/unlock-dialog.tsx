import { useSignal } from '@preact/signals';
import { chooseFiles, choosePdfToWrite, pdfFilter } from '../../files/file-dialogs';
import { notifyWritten } from '../../files/written-files';
import { checkUnlocking, unlockDocument } from '../../bridge/protect';
import { baseName, fileName, folderOf } from '../../documents/file-names';
import type { OpenDocument } from '../../documents/open-document';
import { showDialog } from '../../widgets/dialog';
import { PasswordField } from '../../widgets/field';
import { refuse } from '../../widgets/notices';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

export async function startUnlocking(document: OpenDocument | undefined) {
  if (document && !document.encrypted) return refuse(text().notProtected(document.name));
  const path = document?.path.value ?? (await chooseFiles({ filters: pdfFilter() }))[0];
  if (path) await showDialog<void>((close) => (
    <UnlockDialog document={document} source={path} close={close} />
  ));
}

function UnlockDialog({ document, source, close }: {
  document: OpenDocument | undefined;
  source: string;
  close: () => void;
}) {
  const password = useSignal('');

  async function check() {
    try {
      await checkUnlocking({ path: source, password: password.value });
    } catch (failure) {
      password.value = '';
      throw failure;
    }
  }

  async function run() {
    await check();
    const name = `${document?.baseName ?? baseName(source)} (${text().suffix}).pdf`;
    const proposed = document?.beside(name) ?? `${folderOf(source)}/${name}`;
    const path = await choosePdfToWrite(proposed, document);
    if (!path) return false;
    await unlockDocument({ inputPath: source, password: password.value, outputPath: path });
    notifyWritten(text().saved, path);
    return true;
  }

  return (
    <TaskDialog
      title={text().dialogTitle(document?.name ?? fileName(source))}
      confirm={text().unlock}
      run={run}
      close={close}
    >
      <p>{text().explanation}</p>
      <PasswordField label={text().password} password={password} autoFocus />
    </TaskDialog>
  );
}
