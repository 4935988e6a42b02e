import { useSignal } from '@preact/signals';
import type { Progress } from '../../bridge/command';
import { discardTemporaryFile } from '../../bridge/create';
import { fileSizes } from '../../bridge/documents';
import { failureText } from '../../bridge/failure-text';
import * as commands from '../../bridge/office';
import { baseName, fileName, folderOf } from '../../documents/file-names';
import { forgetFile, rememberFile } from '../../documents/recent-files';
import { conversions, openNewDocument } from '../../files/opening';
import { text as fileText } from '../../files/texts';
import { showDialog } from '../../widgets/dialog';
import { FileFailure, notifyFailure, withdrawFailure } from '../../widgets/notices';
import { TaskDialog } from '../../widgets/task-dialog';
import { isEngineWanted } from './engine-field';
import { text } from './texts';

type Stage = commands.ConversionStep['stage'];

/** Each becomes a new document; the file itself is never touched. */
export async function openOfficeFiles(paths: string[]) {
  if (!(await hasEngine())) return;
  conversions.value = [...conversions.value, ...paths];
  await showDialog<void>((close) => <ConversionDialog paths={paths} close={close} />);
  for (const path of paths) endConversion(path);
}

function endConversion(path: string) {
  conversions.value = conversions.value.filter((other) => other !== path);
}

/** Without one, people learn in the preferences how to get it, and may then go on. */
async function hasEngine() {
  if ((await commands.engineStatus()).state === 'ready') return true;
  isEngineWanted.value = true;
  try {
    await (await import('../../app/preferences')).showPreferences();
  } finally {
    isEngineWanted.value = false;
  }
  return (await commands.engineStatus()).state === 'ready';
}

function ConversionDialog({ paths, close }: { paths: string[]; close: () => void }) {
  const index = useSignal(0);
  const stage = useSignal<Stage>('queued');

  async function run(
    onProgress: (progress: Progress) => void,
    cancelled: AbortSignal,
    isInBackground: () => boolean,
  ) {
    for (const [number, path] of paths.entries()) {
      index.value = number;
      stage.value = 'queued';
      if (paths.length > 1) onProgress({ done: number, total: paths.length });
      await openOfficeFile(path, (next) => (stage.value = next), cancelled, isInBackground);
      if (cancelled.aborted) break;
    }
    return true;
  }

  return (
    <TaskDialog title={text().opening} beginsItself canCancel run={run} close={close}>
      <p class="long-text">{fileName(paths[index.value]!)}</p>
      <p class="quiet" role="status">
        {text()[stage.value]}
      </p>
      {paths.length > 1 && <p class="quiet">{text().fileOf(index.value + 1, paths.length)}</p>}
    </TaskDialog>
  );
}

/** Says so when it fails; the files after it get their turn all the same. */
async function openOfficeFile(
  path: string,
  onStage: (stage: Stage) => void,
  cancelled: AbortSignal,
  isInBackground: () => boolean,
) {
  const about = `converting ${path}`;
  try {
    const file = await convert(path, onStage, cancelled);
    if (cancelled.aborted) return void (await discardTemporaryFile({ path: file }));
    endConversion(path);
    if (!(await openNewDocument(file, baseName(path), folderOf(path), isInBackground()))) return;
    rememberFile(path);
    withdrawFailure(about);
  } catch (failure) {
    if (cancelled.aborted) return;
    endConversion(path);
    const [size] = await fileSizes({ paths: [path] });
    if (size === null) forgetFile(path);
    const reason = size === null ? 'File error: No such file or directory' : failure;
    const message = fileText().couldNotOpen(fileName(path), failureText(reason));
    notifyFailure(new FileFailure(message, about, [], true));
  }
}

async function convert(path: string, onStage: (stage: Stage) => void, cancelled: AbortSignal) {
  let job: number | undefined;
  const cancel = () => {
    if (job !== undefined) void commands.cancelConversion({ jobId: job });
  };
  cancelled.addEventListener('abort', cancel);
  try {
    return await commands.convertOffice({ path, onProgress: (step) => {
      if (step.stage === 'queued') job = step.jobId;
      if (cancelled.aborted) cancel();
      onStage(step.stage);
    } });
  } finally {
    cancelled.removeEventListener('abort', cancel);
  }
}
