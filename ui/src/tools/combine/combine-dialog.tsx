import { useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { chooseFiles, chooseFolder, choosePdfToWrite, pageFilter } from '../../files/file-dialogs';
import { useDropTarget } from '../../files/dropping';
import { openFiles, openNewDocument } from '../../files/opening';
import { notifyWritten } from '../../files/written-files';
import { asShown } from '../../bridge/command';
import type { Loss } from '../../bridge/documents';
import { attachmentsLeftBehind } from '../../bridge/pages';
import { failureText } from '../../bridge/failure-text';
import { baseName } from '../../documents/file-names';
import type { OpenDocument } from '../../documents/open-document';
import { whyForbidden } from '../../documents/permissions';
import { rememberFile } from '../../documents/recent-files';
import { isHarmless, leftOutAttachments, takenText } from '../../pages/taken-pages';
import { isSigned } from '../../signatures/signed';
import { Button } from '../../widgets/button';
import { showDialog } from '../../widgets/dialog';
import { CheckField, bind } from '../../widgets/field';
import { TaskDialog } from '../../widgets/task-dialog';
import { SourceList } from './source-list';
import {
  type Source,
  addSource,
  chosenPages,
  combine,
  filesInFolder,
  releaseSources,
  sourceOfDocument,
} from './sources';
import { text } from './texts';
import './combine.css';

export function showCombineDialog(document: OpenDocument | undefined) {
  return showDialog<void>((close) => <CombineDialog document={document} close={close} />);
}

/** Puts the files in order first. The document gets its place when it is saved, as every new one. */
export function showNewFromFiles(paths: readonly string[]) {
  return showDialog<void>((close) => <CombineDialog paths={paths} isNew close={close} />);
}

function CombineDialog({ document, paths = [], isNew = false, close }: {
  document?: OpenDocument;
  /** To begin with. */
  paths?: readonly string[];
  isNew?: boolean;
  close: () => void;
}) {
  const reason = document && whyForbidden(document, 'all');
  const sources = useSignal<readonly Source[]>(
    document && !reason ? [sourceOfDocument(document)] : [],
  );
  const failures = useSignal<readonly string[]>(
    reason ? [text().notAdded(document.name, reason)] : [],
  );
  /** More files can be dropped while others are still being read. */
  const adding = useSignal(0);
  const withBookmarks = useSignal(!isNew);
  useEffect(() => () => releaseSources(sources.value), []);

  async function add(choose: () => Promise<readonly string[]>) {
    failures.value = [];
    adding.value++;
    const failed = (failure: unknown) => {
      failures.value = [...failures.value, failureText(failure)];
    };
    for (const path of await choose().catch((failure) => (failed(failure), [])))
      await addSource(path).then((source) => (sources.value = [...sources.value, source]), failed);
    adding.value--;
  }

  useEffect(() => {
    if (paths.length > 0) void add(async () => paths);
  }, []);

  const content = useRef<HTMLDivElement>(null);
  const takesFiles = useDropTarget(
    // Not while the dialog has stepped aside.
    () => content.current!.closest('dialog')!.open,
    (paths) => add(async () => paths),
  );

  const chooseFromFolder = async () => {
    const folder = await chooseFolder();
    return folder ? filesInFolder(folder) : [];
  };
  const chooseSingly = () => chooseFiles({ multiple: true, filters: pageFilter() });

  async function run(_: unknown, _cancelled: AbortSignal, isInBackground: () => boolean) {
    const { name, folder } = sources.value[0]!;
    if (isNew) {
      const made = await combine(sources.value, withBookmarks.value, null);
      return openNewDocument(made!, baseName(name), folder, isInBackground());
    }
    const proposed = folder ? `${folder}/${text().defaultName}` : text().defaultName;
    const path = await choosePdfToWrite(proposed);
    if (!path) return false;
    const write = (documentId?: string) =>
      combine(sources.value, withBookmarks.value, path, documentId);
    const attachments = await Promise.all(
      sources.value.map((source) => attachmentsLeftBehind(source.id, { indices: chosenPages(source)! })),
    );
    await (document ? asShown(document.id, write) : write());
    rememberFile(path);
    // Whoever is busy with something else finds "Open" in the message.
    if (!isInBackground()) await openFiles([path]);
    notifyWritten((name) => text().saved(name) + leftOutAttachments(attachments.flat()), path);
    return true;
  }

  const own: Loss[] = [];
  if (document?.encrypted) own.push('protection');
  if (document && isSigned(document)) own.push('signatures');
  const counts = sources.value.map((source) => chosenPages(source)?.length);
  const pageCount = counts.reduce<number>((sum, count) => sum + (count ?? 0), 0);
  return (
    <TaskDialog
      title={text().dialogTitle}
      size="large"
      confirm={isNew ? text().create : text().combine}
      canConfirm={pageCount > 0 && adding.value === 0 && !counts.includes(undefined)}
      document={document}
      run={run}
      close={close}
    >
      <div class="in-row" ref={content}>
        <Button icon="add" kind="outlined" testId="combine-files" onClick={() => void add(chooseSingly)}>
          {text().addFiles}
        </Button>
        <Button icon="folder" kind="outlined" onClick={() => void add(chooseFromFolder)}>
          {text().addFolder}
        </Button>
        {adding.value > 0 && <progress aria-label={text().adding} />}
        <span class="spacer" />
        <span class="quiet">{text().total(sources.value.length, pageCount)}</span>
      </div>
      <div class="combine-files">
        <SourceList sources={sources} takesFiles={takesFiles} />
        <div class="combine-news">
          {counts.includes(undefined) && (
            <p class="failure" role="alert">
              {text().wrongPages}
            </p>
          )}
          {failures.value.map((failure) => (
            <p key={failure} class="failure" role="alert">
              {failure}
            </p>
          ))}
          {sources.value.flatMap((source) =>
            (source.losses ?? own).map((loss) => (
              <p key={source.id + loss} class={isHarmless(loss) ? 'quiet' : 'failure'} role="alert">
                {takenText()[loss](source.name)}
              </p>
            )),
          )}
        </div>
      </div>
      <CheckField label={text().bookmarks} {...bind(withBookmarks)} />
    </TaskDialog>
  );
}
