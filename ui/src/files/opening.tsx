import { signal, useSignal } from '@preact/signals';
import * as commands from '../bridge/documents';
import { failureText, invalidPassword, openCancelled, passwordRequired } from '../bridge/failure-text';
import { activeDocument, addDocument, documents, nextOrder, showDocument } from '../documents/documents';
import { OpenDocument, fileName } from '../documents/open-document';
import { rememberedPlace } from '../documents/reading-places';
import { forgetFile, rememberFile } from '../documents/recent-files';
import { testIds } from '../test-ids';
import { fileOpeners } from '../tools/tool';
import { Button } from '../widgets/button';
import { Dialog, showDialog } from '../widgets/dialog';
import { TextField } from '../widgets/field';
import { FileFailure, notifyFailure, withdrawFailure } from '../widgets/notices';
import { isPagesPanelLarge } from '../workspace/places';
import { chooseFiles, pdfFilter } from './file-dialogs';
import { text } from './texts';

export interface Opening {
  number: number;
  path: string;
  cancel: () => void;
}

/** Files on their way; each has a tab from which it can be cancelled. */
export const openings = signal<readonly Opening[]>([]);

let lastNumber = 0;

export async function chooseAndOpen() {
  const others = fileOpeners().map(({ title, extensions }) => ({ name: title(), extensions }));
  const filters = [...pdfFilter(), ...others];
  const all = { name: text().allFiles, extensions: filters.flatMap(({ extensions }) => extensions) };
  void openFiles(
    await chooseFiles({ multiple: true, filters: others.length ? [all, ...filters] : filters }),
  );
}

/** Resolves when each of them is open or has failed. */
export async function openFiles(paths: readonly string[]) {
  const endsIn = (path: string, endings: string[]) =>
    endings.some((ending) => path.toLowerCase().endsWith(`.${ending}`));
  const openers = fileOpeners();
  const isPdf = (path: string) => !openers.some(({ extensions }) => endsIn(path, extensions));
  const work: Promise<unknown>[] = paths.filter(isPdf).map(openFile);
  for (const { extensions, open } of openers) {
    const chosen = paths.filter((path) => endsIn(path, extensions));
    if (chosen.length) work.push(open(chosen).catch(notifyFailure));
  }
  await Promise.all(work);
}

const openingOf = (path: string) => `opening ${path}`;

async function openFile(path: string) {
  const open = documents.value.find((document) => document.path.value === path);
  if (open) return showToRead(open);
  if (openings.value.some((opening) => opening.path === path)) return;
  const order = nextOrder();
  try {
    await openWithPassword(path, order);
  } catch (failure) {
    if (failure === openCancelled) return;
    forgetFile(path);
    const reason = text().couldNotOpen(fileName(path), failureText(failure));
    notifyFailure(new FileFailure(reason, openingOf(path), [], true));
  }
}

function showToRead(document: OpenDocument) {
  isPagesPanelLarge.value = false;
  showDocument(document);
}

async function openWithPassword(path: string, order: number) {
  let password: string | undefined;
  for (;;) {
    try {
      return await load(path, order, password);
    } catch (failure) {
      if (failure !== passwordRequired && failure !== invalidPassword) throw failure;
      password = await askPassword(path, failure === invalidPassword);
      if (password === undefined) return;
    }
  }
}

async function load(path: string, order: number, password?: string) {
  const number = ++lastNumber;
  // The native side may outlive this page, and an operation's name must never come again.
  const operation = `open-${Date.now()}-${number}`;
  let isCancelled = false;
  const cancel = () => {
    isCancelled = true;
    void commands.cancelOpen(operation);
    openings.value = openings.value.filter((opening) => opening.number !== number);
  };
  openings.value = [...openings.value, { number, path, cancel }];
  try {
    const opened = await commands.openPdf(path, operation, password);
    // Too late to stop it natively: the user still asked for it not to appear.
    if (isCancelled) return void (await commands.closePdf(opened.id));
    const document = new OpenDocument(opened, order);
    const place = rememberedPlace(path);
    if (place) document.startAt(place);
    addDocument(document);
    // Who has just typed its password wants to see it, whatever was opened meanwhile.
    const isWanted = password !== undefined || document === activeDocument.value;
    if (isWanted) showToRead(document);
    rememberFile(path);
    withdrawFailure(openingOf(path));
  } finally {
    openings.value = openings.value.filter((opening) => opening.number !== number);
  }
}

function askPassword(path: string, wasWrong: boolean) {
  return showDialog<string>((close) => (
    <PasswordDialog name={fileName(path)} wasWrong={wasWrong} close={close} />
  ));
}

function PasswordDialog({ name, wasWrong, close }: {
  name: string;
  wasWrong: boolean;
  close: (password?: string) => void;
}) {
  const password = useSignal('');
  return (
    <Dialog
      title={text().passwordTitle}
      onSubmit={() => close(password.value)}
      onDismiss={close}
      buttons={
        <>
          <Button testId={testIds.dialogCancel} onClick={() => close()}>
            {text().cancel}
          </Button>
          <Button type="submit" kind="primary" testId={testIds.dialogConfirm}>
            {text().openShort}
          </Button>
        </>
      }
    >
      <p>{text().passwordHint(name)}</p>
      <TextField
        label={text().password}
        type="password"
        value={password.value}
        autoFocus
        testId={testIds.passwordField}
        onInput={(value) => (password.value = value)}
      />
      {wasWrong && (
        <p class="failure" role="alert" data-testid={testIds.dialogError}>
          {failureText(invalidPassword)}
        </p>
      )}
    </Dialog>
  );
}
