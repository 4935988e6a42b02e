import { signal, useSignal } from '@preact/signals';
import { discardTemporaryFile } from '../bridge/create';
import * as commands from '../bridge/documents';
import { failureText, isFailure } from '../bridge/failure-text';
import { activeDocument, addDocument, documents, nextOrder, showDocument } from '../documents/documents';
import { fileName } from '../documents/file-names';
import { OpenDocument } from '../documents/open-document';
import { forgetFile, rememberFile, rememberedPlace } from '../documents/recent-files';
import { fileOpeners } from '../tools/tool';
import { Answers } from '../widgets/confirm';
import { Dialog, showDialog } from '../widgets/dialog';
import { Failure } from '../widgets/failure';
import { PasswordField } from '../widgets/field';
import {
  FileFailure,
  leaveFailuresBehind,
  notify,
  notifyFailure,
  withdrawFailure,
} from '../widgets/notices';
import { isPagesPanelLarge } from '../workspace/places';
import { closeDocument } from './closing';
import { chooseFiles, endsIn, pdfFilter } from './file-dialogs';
import { text } from './texts';

export interface FileToOpen {
  path: string;
  /** Of a new document, for which the file was made. */
  newName?: string;
  /** While people are busy with something else: it appears in a tab and leaves them where they are. */
  isFromBackground?: boolean;
}

interface Opening extends FileToOpen {
  number: number;
  cancel: () => void;
}

/** Files on their way; each has a tab from which it can be cancelled. */
export const openings = signal<readonly Opening[]>([]);

/** Files of other kinds that are yet to become documents. */
export const conversions = signal<readonly string[]>([]);

/** Files that wait for their password. */
export const lockedFiles = signal<readonly FileToOpen[]>([]);

let lastNumber = 0;

export async function chooseAndOpen() {
  const others = fileOpeners().map(({ title, extensions }) => ({ name: title(), extensions }));
  const filters = [...pdfFilter(), ...others];
  const all = { name: text().allFiles, extensions: filters.flatMap(({ extensions }) => extensions) };
  const folder = activeDocument.peek()?.beside('');
  void openFiles(
    await chooseFiles({
      multiple: true,
      defaultPath: folder || undefined,
      filters: others.length ? [all, ...filters] : filters,
    }),
  );
}

/** Other programs may hand over a row of files one by one. */
const rowTime = 2000;

/** Resolves when each of them is open or has failed. */
export async function openFiles(paths: readonly string[]) {
  if (paths.length > 0) leaveFailuresBehind(rowTime);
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
  const former = documents.value.find((document) => document.path.value === path);
  if (former) {
    showToRead(former);
    if (!(await commands.isFileReplaced(former.id, { path }))) return;
    if (former.isUnsaved.value) return notify(text().changedTitle(former.name));
  }
  if ([...openings.value, ...lockedFiles.value].some((file) => file.path === path)) return;
  try {
    const document = await openWithPassword({ path }, former?.order ?? nextOrder());
    // It gives way to what the file holds now, but not before that could be opened.
    if (document && former && (await closeDocument(former))) showToRead(document);
  } catch (failure) {
    if (isFailure(failure, 'Cancelled')) return;
    forgetFile(path);
    const reason = text().couldNotOpen(fileName(path), failureText(failure));
    notifyFailure(new FileFailure(reason, openingOf(path), [], true));
  }
}

/**
 * Opens the temporary file that a command has made for a new document: unsaved work under this name
 * until the user gives it a place. One made from a file is to have that one's name, and `folder` is
 * proposed. Answers whether it is open; if not, the temporary file is gone.
 */
export async function openNewDocument(
  path: string,
  name: string,
  folder?: string,
  isFromBackground = false,
): Promise<boolean> {
  const newName = folder === undefined ? asFileName(name) || text().untitled : `${folder}/${name}`;
  let isOpen = false;
  try {
    isOpen = (await openWithPassword({ path, newName, isFromBackground }, nextOrder())) !== undefined;
  } catch (failure) {
    if (!isFailure(failure, 'Cancelled')) throw failure;
  } finally {
    if (!isOpen) await discardTemporaryFile({ path }).catch(() => {});
  }
  return isOpen;
}

/** The save dialog will propose it. */
function asFileName(name: string) {
  const plain = name.replace(/[\p{Cc}\s]+/gu, ' ').replaceAll('/', '-').trim().replace(/^\.+/, '');
  return Array.from(plain).slice(0, 60).join('').trim();
}

function showToRead(document: OpenDocument) {
  isPagesPanelLarge.value = false;
  showDocument(document);
}

/** Nothing if the user gave up. */
async function openWithPassword(file: FileToOpen, order: number) {
  let password: string | undefined;
  for (;;) {
    try {
      return await load(file, order, password);
    } catch (failure) {
      const isWrong = isFailure(failure, 'InvalidPassword');
      if (!isWrong && !isFailure(failure, 'PasswordRequired')) throw failure;
      lockedFiles.value = [...lockedFiles.value, file];
      password = await askPassword(shownName(file), isWrong ? failureText(failure) : undefined);
      lockedFiles.value = lockedFiles.value.filter((other) => other !== file);
      if (password === undefined) return undefined;
    }
  }
}

export function shownName({ path, newName }: FileToOpen) {
  return fileName(newName ?? path);
}

async function load({ path, newName, isFromBackground }: FileToOpen, order: number, password?: string) {
  const number = ++lastNumber;
  // The native side may outlive this page, and an operation's name must never come again.
  const operation = `open-${Date.now()}-${number}`;
  let isCancelled = false;
  const cancel = () => {
    isCancelled = true;
    void commands.cancelOpen({ opId: operation });
    openings.value = openings.value.filter((opening) => opening.number !== number);
  };
  openings.value = [...openings.value, { number, path, newName, cancel }];
  try {
    const opened = await commands.openPdf({ path, opId: operation, password });
    // Too late to stop it natively: the user still asked for it not to appear.
    if (isCancelled) {
      await commands.closePdf(opened.id);
      return undefined;
    }
    if (opened.pageSizes.length === 0) {
      await commands.closePdf(opened.id);
      throw new Error(text().hasNoPages);
    }
    const document = new OpenDocument(opened, order, newName);
    const place = rememberedPlace(path);
    if (place) document.startAt(place);
    addDocument(document, isFromBackground);
    // Who has just typed its password wants to see it, whatever was opened meanwhile.
    const isWanted = password !== undefined || document === activeDocument.value;
    if (isWanted) showToRead(document);
    else if (isFromBackground) notify(text().opened(document.name), { label: text().show, run: () => showToRead(document) });
    if (newName === undefined) rememberFile(path);
    withdrawFailure(openingOf(path));
    return document;
  } finally {
    openings.value = openings.value.filter((opening) => opening.number !== number);
  }
}

function askPassword(name: string, problem?: string) {
  return showDialog<string>((close) => (
    <PasswordDialog name={name} problem={problem} close={close} />
  ));
}

function PasswordDialog({ name, problem, close }: {
  name: string;
  problem?: string;
  close: (password?: string) => void;
}) {
  const password = useSignal('');
  return (
    <Dialog
      title={text().passwordTitle}
      onSubmit={() => close(password.value)}
      onDismiss={close}
      buttons={<Answers yes={text().open} close={close} />}
    >
      <p>{text().passwordHint(name)}</p>
      <PasswordField label={text().password} password={password} autoFocus testId="password" />
      <Failure reason={problem} testId="dialog-error" />
    </Dialog>
  );
}
