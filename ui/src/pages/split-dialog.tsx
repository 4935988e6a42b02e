import { useSignal } from '@preact/signals';
import { type SplitMode, attachmentsLeftBehind, splitDocument } from '../bridge/pages';
import { chooseFolder } from '../files/file-dialogs';
import { mayOverwrite, numberedFiles } from '../files/overwriting';
import { notifyWritten } from '../files/written-files';
import type { OpenDocument } from '../documents/open-document';
import { englishCount, serbianCount, texts } from '../language/language';
import { isSigned } from '../signatures/signed';
import { showDialog } from '../widgets/dialog';
import { RadioField, TextField, bind } from '../widgets/field';
import { TaskDialog } from '../widgets/task-dialog';
import { parsePageRanges } from './page-ranges';
import { wrongPages } from './pages-field';
import { leftOut, takenText } from './taken-pages';

const text = texts({
  title: ['Split document', 'Podela dokumenta'],
  into: ['Make a new file', 'Napravi novu datoteku'],
  everyN: ['after every few pages', 'posle svakih nekoliko strana'],
  ranges: ['for each range of pages', 'za svaki opseg strana'],
  pagesPerFile: ['Pages in each file', 'Strana u svakoj datoteci'],
  rangesLabel: ['Ranges', 'Opsezi'],
  rangesHint: (count: number) => [
    `For example 1, 2-${count}. Each range becomes a file.`,
    `Na primer 1, 2-${count}. Svaki opseg postaje datoteka.`,
  ],
  wrongNumber: (count: number) => [`A number from 1 to ${count}.`, `Broj od 1 do ${count}.`],
  files: (count: number) => [
    `Gives ${englishCount(count, 'file')}. The document itself stays as it is.`,
    `Nastaje ${serbianCount(count, 'datoteka', 'datoteke', 'datoteka')}. Sam dokument se ne menja.`,
  ],
  split: ['Choose folder and split…', 'Izaberi fasciklu i podeli…'],
  done: (count: number) => [
    `${englishCount(count, 'file')} saved.`,
    `${serbianCount(count, 'datoteka sačuvana', 'datoteke sačuvane', 'datoteka sačuvano')}.`,
  ],
});

export function showSplitDialog(document: OpenDocument) {
  return showDialog<void>((close) => <SplitDialog document={document} close={close} />);
}

type Kind = SplitMode['kind'];

function SplitDialog({ document, close }: { document: OpenDocument; close: () => void }) {
  const pageCount = document.pages.value.length;
  const kind = useSignal<Kind>('everyN');
  const pagesPerFile = useSignal('1');
  const ranges = useSignal('');

  const mode = readMode(kind.value, pagesPerFile.value, ranges.value, pageCount);
  const fileCount = !mode
    ? 0
    : mode.kind === 'everyN'
      ? Math.ceil(pageCount / mode.value)
      : mode.value.length;

  async function run() {
    const folder = await chooseFolder();
    if (!folder || !mode) return false;
    const name = document.baseName;
    if (!(await mayOverwrite(numberedFiles(folder, name, Array(fileCount).keys(), 'pdf')))) return false;
    const attachments = await attachmentsLeftBehind(document.id, { indices: null, mode });
    const files = await splitDocument(document.id, { mode, outputDir: folder, baseName: name });
    notifyWritten(() => text().done(files.length) + leftOut(document, attachments), files[0]!);
    return true;
  }

  return (
    <TaskDialog
      title={text().title}
      confirm={text().split}
      canConfirm={mode !== undefined}
      document={document}
      run={run}
      close={close}
    >
      <RadioField
        label={text().into}
        {...bind(kind)}
        choices={[
          { value: 'everyN', label: text().everyN },
          { value: 'ranges', label: text().ranges },
        ]}
      />
      {kind.value === 'everyN' ? (
        <TextField
          label={text().pagesPerFile}
          problem={mode || !pagesPerFile.value ? undefined : text().wrongNumber(pageCount)}
          {...bind(pagesPerFile)}
        />
      ) : (
        <TextField
          label={text().rangesLabel}
          hint={text().rangesHint(pageCount)}
          problem={mode || !ranges.value.trim() ? undefined : wrongPages(pageCount)}
          {...bind(ranges)}
        />
      )}
      {mode && <p class="quiet">{text().files(fileCount)}</p>}
      {isSigned(document) && <p class="quiet">{takenText().signatures(document.name)}</p>}
    </TaskDialog>
  );
}

function readMode(kind: Kind, perFile: string, ranges: string, pageCount: number): SplitMode | undefined {
  if (kind === 'ranges') {
    const value = parsePageRanges(ranges, pageCount);
    return value && { kind, value };
  }
  const value = Number(perFile);
  return Number.isInteger(value) && value >= 1 && value <= pageCount ? { kind, value } : undefined;
}
