import { useSignal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import { listCombinableFiles } from '../../bridge/combine';
import type { Progress } from '../../bridge/command';
import { failureText } from '../../bridge/failure-text';
import { type OcrFileResult, type OcrFilesProgress, cancelOcr, runOcrOnFiles } from '../../bridge/ocr';
import { baseName, fileName, folderOf } from '../../documents/file-names';
import { useDropTarget } from '../../files/dropping';
import { chooseFiles, chooseFolder, pdfFilter } from '../../files/file-dialogs';
import { mayOverwrite } from '../../files/overwriting';
import { takenText } from '../../pages/taken-pages';
import { Button } from '../../widgets/button';
import { showDialog } from '../../widgets/dialog';
import { RadioField, bind } from '../../widgets/field';
import { attempt } from '../../widgets/notices';
import { TaskDialog } from '../../widgets/task-dialog';
import { chosenSpec } from '../recognize-text/settings';
import { TextChoices, useInstalledLanguages } from '../recognize-text/text-choices';
import { text as recognitionText } from '../recognize-text/texts';
import { text } from './texts';
import './recognize-files.css';

type State = { done: number; total: number } | OcrFileResult | undefined;

const isPdf = (path: string) => /\.pdf$/i.test(path);
const newName = (path: string) => `${baseName(path)} (${text().suffix}).pdf`;

export function showRecognizeFiles() {
  return showDialog<void>((close) => <RecognizeFilesDialog close={close} />);
}

function RecognizeFilesDialog({ close }: { close: () => void }) {
  const { languages, isMissing } = useInstalledLanguages();
  const paths = useSignal<readonly string[]>([]);
  /** By path, from the start of the work on. */
  const states = useSignal<ReadonlyMap<string, State> | undefined>(undefined);
  const place = useSignal<'beside' | 'over'>('beside');
  const isWithoutPdf = useSignal(false);

  /** Of a folder, the files in it. */
  async function add(chosen: readonly string[]) {
    const inFolder = (path: string) =>
      listCombinableFiles({ path }).then((files) => files.map((file) => file.path), () => []);
    const found = await Promise.all(chosen.map((path) => (isPdf(path) ? [path] : inFolder(path))));
    const files = found.flat().filter(isPdf);
    isWithoutPdf.value = chosen.length > 0 && files.length === 0;
    if (!states.peek()) paths.value = [...new Set([...paths.peek(), ...files])];
  }
  async function addFolder() {
    const folder = await chooseFolder();
    if (folder) await add([folder]);
  }

  const content = useRef<HTMLDivElement>(null);
  // Not while the dialog has stepped aside.
  const takesFiles = useDropTarget(() => content.current!.closest('dialog')!.open, add);

  async function run(onProgress: (progress: Progress) => void, cancelled: AbortSignal) {
    const sources = paths.peek();
    const files = sources.map((inputPath) => ({
      inputPath,
      onlyChanged: true,
      outputPath:
        place.peek() === 'over' ? inputPath : `${folderOf(inputPath)}/${newName(inputPath)}`,
    }));
    if (!(await mayOverwrite(files.map(({ outputPath }) => outputPath)))) return false;
    states.value = new Map();
    const tell = (index: number, state: State) => {
      states.value = new Map(states.peek()).set(sources[index]!, state);
    };
    const follow = (step: OcrFilesProgress) => {
      if (step.stage === 'started') {
        const cancel = () => void cancelOcr({ jobId: step.jobId });
        if (cancelled.aborted) cancel();
        else cancelled.addEventListener('abort', cancel);
      } else if (step.stage === 'fileProgress') {
        const { fileIndex, processed: done, totalPages: total } = step;
        tell(fileIndex, { done, total });
        onProgress({ done: fileIndex + done / total, total: sources.length });
      } else if (step.stage === 'fileFinished') {
        tell(step.fileIndex, step.status);
        onProgress({ done: step.fileIndex + 1, total: sources.length });
      }
    };
    await runOcrOnFiles(files, chosenSpec(languages.peek()), follow);
    // What has become of each file stays to be read.
    return false;
  }

  const isStarted = states.value !== undefined;
  return (
    <TaskDialog
      title={text().dialogTitle}
      size="large"
      confirm={isStarted ? undefined : text().start}
      dismiss={isStarted && isAllDone(paths.value, states.value!) ? text().close : undefined}
      canConfirm={!isStarted && paths.value.length > 0 && languages.value.length > 0}
      canCancel
      run={run}
      close={close}
    >
      <div ref={content} class="in-row">
        {!isStarted && (
          <>
            <Button
              icon="add"
              kind="outlined"
              testId="recognize-add-files"
              onClick={() =>
                void attempt(add, async () =>
                  add(await chooseFiles({ multiple: true, filters: pdfFilter() })),
                )
              }
            >
              {text().addFiles}
            </Button>
            <Button icon="folder" kind="outlined" onClick={() => void attempt(add, addFolder)}>
              {text().addFolder}
            </Button>
          </>
        )}
        <span class="spacer" />
        <span class="quiet">{text().count(paths.value.length)}</span>
      </div>
      <ul class={`file-list recognize-files ${takesFiles ? 'takes-files' : ''}`}>
        {paths.value.length === 0 && <li class="quiet">{text().empty}</li>}
        {paths.value.map((path) => (
          <li key={path} title={path}>
            <strong>{fileName(path)}</strong>
            {isStarted ? (
              <FileState name={fileName(path)} state={states.value!.get(path)} />
            ) : (
              <Button
                icon="close"
                title={text().remove}
                onClick={() => (paths.value = paths.peek().filter((other) => other !== path))}
              />
            )}
          </li>
        ))}
      </ul>
      {isWithoutPdf.value && (
        <p class="failure" role="alert">
          {text().noPdf}
        </p>
      )}
      {isMissing.value && <p class="failure">{recognitionText().missingProgram}</p>}
      {!isStarted && languages.value.length > 0 && (
        <div class="recognize-files-choices">
          <div>
            <TextChoices languages={languages} />
          </div>
          <RadioField
            label={text().results}
            {...bind(place)}
            choices={[
              {
                value: 'beside',
                label: text().beside,
                hint: text().besideHint(newName(paths.value[0] ?? text().example)),
              },
              { value: 'over', label: text().over, hint: text().overHint },
            ]}
          />
        </div>
      )}
    </TaskDialog>
  );
}

function isAllDone(paths: readonly string[], states: ReadonlyMap<string, State>) {
  return paths.every((path) => 'status' in (states.get(path) ?? {}));
}

function FileState({ name, state }: { name: string; state: State }) {
  if (!state) return <span class="quiet">{text().waiting}</span>;
  if (!('status' in state)) return <span role="status">{text().working(state.done, state.total)}</span>;
  const { status, detail, pagesRecognized, doubtfulWords, missing } = state;
  if (status === 'failed') return <span class="failure">{failureText(detail)}</span>;
  if (status === 'cancelled') return <span class="quiet">{text().cancelled}</span>;
  return (
    <span class={missing ? 'failure' : 'quiet'}>
      {text().done(pagesRecognized)}
      {doubtfulWords > 0 && `, ${text().doubtful(doubtfulWords)}`}
      {missing && `. ${takenText()[missing](name)}`}
    </span>
  );
}
