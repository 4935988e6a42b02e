import { useSignal } from '@preact/signals';
import { chooseFolder } from '../../files/file-dialogs';
import { mayOverwrite, numberedFiles } from '../../files/overwriting';
import { notifyWritten } from '../../files/written-files';
import { type ImageFormat, exportImages, exportText } from '../../bridge/export';
import type { OpenDocument } from '../../documents/open-document';
import { PagesField, pagesTyped } from '../../pages/pages-field';
import { UnmarkedHint } from '../../signatures/left-behind';
import { showDialog } from '../../widgets/dialog';
import { ChoiceField, RadioField, bind } from '../../widgets/field';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

export function showExportDialog(document: OpenDocument) {
  return showDialog<void>((close) => <ExportDialog document={document} close={close} />);
}

const formats: { value: ImageFormat; label: string }[] = [
  { value: 'png', label: 'PNG' },
  { value: 'jpg', label: 'JPEG' },
  { value: 'tiff', label: 'TIFF' },
];

function ExportDialog({ document, close }: { document: OpenDocument; close: () => void }) {
  const kind = useSignal<'pictures' | 'text'>('pictures');
  const format = useSignal<ImageFormat>('png');
  const dpi = useSignal('150');
  const pages = useSignal('');

  const indices = pagesTyped(pages.value, document.pages.value.length);

  async function savePictures() {
    const folder = await chooseFolder();
    if (!folder || !indices) return false;
    const name = document.baseName;
    const names = numberedFiles(folder, name, indices, format.value);
    if (!(await mayOverwrite(names))) return false;
    const files = await exportImages(document.id, {
      indices,
      format: format.value,
      dpi: Number(dpi.value),
      outputDir: folder,
      baseName: name,
      byPage: true,
    });
    notifyWritten(() => text().picturesSaved(files.length), files[0]!);
    return true;
  }

  async function saveText() {
    const path = await window.orvan.shell.saveDialog({
      defaultPath: document.beside(`${document.baseName}.txt`),
      filters: [{ name: text().textFiles, extensions: ['txt'] }],
    });
    if (!path) return false;
    await exportText(document.id, { outputPath: path });
    notifyWritten(text().textSaved, path);
    return true;
  }

  const isPictures = kind.value === 'pictures';
  return (
    <TaskDialog
      title={text().dialogTitle}
      confirm={isPictures ? text().chooseFolder : text().chooseFile}
      canConfirm={!isPictures || indices !== undefined}
      document={document}
      run={isPictures ? savePictures : saveText}
      close={close}
    >
      <UnmarkedHint document={document} />
      <RadioField
        label={text().as}
        {...bind(kind)}
        choices={[
          { value: 'pictures', label: text().pictures, hint: text().picturesHint },
          { value: 'text', label: text().plainText, hint: text().plainTextHint },
        ]}
      />
      {isPictures && (
        <>
          <div class="fields-in-row">
            <ChoiceField label={text().format} choices={formats} {...bind(format)} />
            <ChoiceField
              label={text().resolution}
              choices={[
                { value: '96', label: text().screen },
                { value: '150', label: text().office },
                { value: '300', label: text().print },
                { value: '576', label: text().finest },
              ]}
              {...bind(dpi)}
            />
          </div>
          <PagesField {...bind(pages)} pageCount={document.pages.value.length} />
        </>
      )}
    </TaskDialog>
  );
}
