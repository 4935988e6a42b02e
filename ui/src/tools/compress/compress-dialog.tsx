import { useSignal } from '@preact/signals';
import { chooseFiles, choosePdfToWrite, pdfFilter } from '../../files/file-dialogs';
import { notifyWritten } from '../../files/written-files';
import type { Progress } from '../../bridge/command';
import { type CompressRequest, type CompressResult, compressDocument } from '../../bridge/compress';
import { isFailure } from '../../bridge/failure-text';
import { baseName, fileName, folderOf } from '../../documents/file-names';
import type { OpenDocument } from '../../documents/open-document';
import { formatBytes, formatNumber } from '../../language/language';
import { showDialog } from '../../widgets/dialog';
import { RadioField, TextField, bind } from '../../widgets/field';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

export async function startCompressing(document: OpenDocument | undefined) {
  const path = document?.path.value ?? (await chooseFiles({ filters: pdfFilter() }))[0];
  if (!path) return;
  await showDialog<void>((close) => (
    <CompressDialog document={document} source={path} close={close} />
  ));
}

function CompressDialog({ document, source, close }: {
  document: OpenDocument | undefined;
  source: string;
  close: () => void;
}) {
  const level = useSignal<CompressRequest['level']>('medium');
  const password = useSignal<string | undefined>(undefined);

  async function run(onProgress: (progress: Progress) => void) {
    const name = `${document?.baseName ?? baseName(source)} (${text().suffix}).pdf`;
    const proposed = document?.beside(name) ?? `${folderOf(source)}/${name}`;
    const outputPath = await choosePdfToWrite(proposed, document);
    if (!outputPath) return false;
    const input = document ? { documentId: document.id } : { inputPath: source };
    try {
      const result = await compressDocument(
        { ...input, password: password.value, outputPath, level: level.value },
        onProgress,
      );
      notifyWritten((name) => describe(name, result), outputPath);
      return true;
    } catch (failure) {
      if (isFailure(failure, 'PasswordRequired', 'InvalidPassword')) password.value ??= '';
      throw failure;
    }
  }

  return (
    <TaskDialog
      title={text().dialogTitle(document?.name ?? fileName(source))}
      confirm={text().compress}
      document={document}
      run={run}
      close={close}
    >
      <RadioField
        label={text().level}
        {...bind(level)}
        choices={[
          { value: 'light', label: text().light, hint: text().lightHint },
          { value: 'medium', label: text().medium, hint: text().mediumHint },
          { value: 'strong', label: text().strong, hint: text().strongHint },
        ]}
      />
      {password.value !== undefined && (
        <TextField
          label={text().password}
          hint={text().passwordHint}
          type="password"
          value={password.value}
          onChange={(value) => (password.value = value)}
        />
      )}
    </TaskDialog>
  );
}

function describe(name: string, { originalSize, compressedSize }: CompressResult) {
  if (compressedSize >= originalSize) return text().alreadySmall(name);
  const percent = formatNumber((1 - compressedSize / originalSize) * 100);
  return text().saved(name, formatBytes(originalSize), formatBytes(compressedSize), percent);
}
