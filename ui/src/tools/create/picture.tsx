import { useSignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import type { Size } from '../../bridge/boxes';
import { createPdfFromPicture } from '../../bridge/create';
import { closePdf } from '../../bridge/documents';
import { failureText } from '../../bridge/failure-text';
import { baseName, fileName, folderOf } from '../../documents/file-names';
import { useDropTarget } from '../../files/dropping';
import { chooseFiles, endsIn, pictureFilter, pictureKinds } from '../../files/file-dialogs';
import { openNewDocument } from '../../files/opening';
import { text as fileText } from '../../files/texts';
import { Button } from '../../widgets/button';
import { isDialogOpen } from '../../widgets/dialog';
import { Failure } from '../../widgets/failure';
import { FileFailure, withdrawFailure } from '../../widgets/notices';
import { PagePicture } from '../../widgets/page-picture';
import { type NewFile, type ShownPicture, type Source, showPicture } from './source';
import { text } from './texts';

/** One becomes a document, several are put in order first. */
export async function openPictures(paths: readonly string[]) {
  if (paths.length > 1) {
    const { showNewFromFiles } = await import('../combine/combine-dialog');
    return showNewFromFiles(paths);
  }
  const picture = paths[0]!;
  const about = `opening ${picture}`;
  try {
    const { path, name, folder } = await documentOf(picture);
    await openNewDocument(path, name, folder);
    withdrawFailure(about);
  } catch (failure) {
    const reason = fileText().couldNotOpen(fileName(picture), failureText(failure));
    throw new FileFailure(reason, about, [], true);
  }
}

async function documentOf(picture: string): Promise<NewFile> {
  const path = await createPdfFromPicture({ path: picture });
  return { path, name: baseName(picture), folder: folderOf(picture) };
}

/** Small ones are not enlarged. */
const roomFor = ({ width, height }: Size) => ({
  width: Math.min(width, 400),
  height: Math.min(height, 260),
});

/** Dropped pictures are taken whatever the dialog shows: `comeForward` is called then. */
export function usePicture(comeForward: () => void, closeDialog: () => void): Source {
  const preview = useSignal<ShownPicture | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);

  function show(next?: ShownPicture) {
    if (preview.peek()) void closePdf(preview.peek()!.id);
    preview.value = next;
  }
  useEffect(() => () => show(), []);

  async function take(paths: readonly string[]) {
    if (paths.length > 1) {
      closeDialog();
      return void openPictures(paths);
    }
    const [path] = paths;
    if (!path) return;
    // Or else the one before would be created in its place.
    show();
    try {
      if (!endsIn(path, pictureKinds)) throw text().otherKind;
      show(await showPicture(path));
    } catch (reason) {
      throw fileText().couldNotOpen(fileName(path), failureText(reason));
    }
  }

  async function attempt(work: () => Promise<void>) {
    failure.value = undefined;
    await work().catch((reason) => (failure.value = reason));
  }

  const choose = async () =>
    take(
      await chooseFiles({
        multiple: true,
        filters: [pictureFilter()],
      }),
    );

  const takesFiles = useDropTarget(isDialogOpen, (paths) => {
    comeForward();
    return attempt(() => take(paths));
  });

  return {
    content: (
      <>
        {preview.value ? (
          <>
            <PagePicture
              class="create-preview"
              id={preview.value.id}
              size={preview.value.size}
              room={roomFor(preview.value.size)}
              alt={baseName(preview.value.path)}
            />
            <Button kind="outlined" icon="picture" onClick={() => void attempt(choose)}>
              {text().chooseOther}
            </Button>
          </>
        ) : (
          <p class={`no-files create-empty quiet ${takesFiles ? 'takes-files' : ''}`}>{text().pictureHint}</p>
        )}
        <Failure reason={failure.value} />
      </>
    ),
    confirm: preview.value ? undefined : text().choosePictures,
    async create() {
      failure.value = undefined;
      const path = preview.value?.path;
      if (path) return documentOf(path);
      await choose();
      return undefined;
    },
  };
}
