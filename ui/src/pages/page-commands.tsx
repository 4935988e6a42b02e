import * as commands from '../bridge/pages';
import { chooseFiles, choosePdfToWrite, pageFilter } from '../files/file-dialogs';
import { writeNamed } from '../files/writing';
import { notifyWritten } from '../files/written-files';
import type { OpenDocument } from '../documents/open-document';
import { type PageCommand, toolPageCommands } from '../tools/tool';
import { showSplitDialog } from './split-dialog';
import { whyNotChanged } from '../signatures/signed';
import { attempt, notify, refuse } from '../widgets/notices';
import { isPagesPanelLarge } from '../workspace/places';
import * as edits from './page-edits';
import { describePages } from './page-ranges';
import { leftOut } from './taken-pages';
import { text } from './texts';

export const whyNotArranged = (document: OpenDocument) => whyNotChanged(document, 'assemble');

/** New pages go behind the selected ones, or behind the one being read. */
function placeAfter(document: OpenDocument, selected: number[]) {
  return (selected.at(-1) ?? document.currentPage.value) + 1;
}

async function insertFromFile(document: OpenDocument, selected: number[]) {
  const [path] = await chooseFiles({ filters: pageFilter() });
  if (!path) return;
  const place = placeAfter(document, selected);
  const count = await edits.insertFiles(document, place, [path]);
  notify(text().inserted(count, place));
}

async function replace(document: OpenDocument, selected: number[]) {
  const [path] = await chooseFiles({ filters: pageFilter() });
  if (!path) return;
  const count = await edits.replacePages(document, selected[0]!, selected.length, path);
  notify(text().replaced(describePages(selected), count));
}

async function extract(document: OpenDocument, selected: number[]) {
  const pages = describePages(selected).replaceAll('–', '-');
  const path = await choosePdfToWrite(document.beside(`${document.baseName} (${pages}).pdf`));
  if (!path) return;
  const write = () => commands.extractPages(document.id, { indices: selected, outputPath: path });
  const attachments = await commands.attachmentsLeftBehind(document.id, { indices: selected });
  await writeNamed(path, write, () => extract(document, selected));
  const missing = leftOut(document, attachments);
  notifyWritten((name) => text().extracted(selected.length, name) + missing, path);
}

const forPages = { needs: 'pages', whyOff: whyNotArranged } as const;

const rotateLeft: PageCommand = {
  name: 'rotate-left',
  label: () => text().rotateLeft,
  icon: 'rotateLeft',
  ...forPages,
  run: (document, selected) => edits.rotatePages(document, selected, -90),
};
const rotateRight: PageCommand = {
  name: 'rotate-right',
  label: () => text().rotateRight,
  icon: 'rotateRight',
  ...forPages,
  run: (document, selected) => edits.rotatePages(document, selected, 90),
};
export const remove: PageCommand = {
  name: 'delete-pages',
  label: () => text().delete,
  icon: 'trash',
  ...forPages,
  run: edits.deletePages,
};
const duplicate: PageCommand = {
  name: 'duplicate-pages',
  label: () => text().duplicate,
  icon: 'duplicate',
  ...forPages,
  run: edits.duplicatePages,
};
const insertBlank: PageCommand = {
  name: 'insert-blank',
  label: () => text().insertBlank,
  icon: 'blankPage',
  whyOff: whyNotArranged,
  run: (document, selected) => edits.insertBlankPage(document, placeAfter(document, selected)),
};
const insertFile: PageCommand = {
  name: 'insert-file',
  label: () => text().insertFile,
  icon: 'insert',
  whyOff: whyNotArranged,
  run: insertFromFile,
};
const replacePages: PageCommand = {
  name: 'replace-pages',
  label: () => text().replace,
  icon: 'replace',
  needs: 'neighbours',
  whyOff: whyNotArranged,
  run: replace,
};
const extractPages: PageCommand = {
  name: 'extract-pages',
  label: () => text().extract,
  icon: 'extract',
  needs: 'pages',
  run: extract,
};
const split: PageCommand = {
  name: 'split-document',
  label: () => text().split,
  icon: 'split',
  run: showSplitDialog,
};

export const moveToStart: PageCommand = {
  name: 'move-to-start',
  label: () => text().moveToStart,
  icon: 'up',
  keys: 'Alt+↑',
  ...forPages,
  run: (document, selected) => edits.movePages(document, selected, Math.max(selected[0]! - 1, 0)),
};
export const moveToEnd: PageCommand = {
  name: 'move-to-end',
  label: () => text().moveToEnd,
  icon: 'down',
  keys: 'Alt+↓',
  ...forPages,
  run: (document, selected) => edits.movePages(document, selected, selected.at(-1)! + 2),
};

/** In groups, with lines between them in menus. The names are also the `data-testid` values. */
export const pageCommands: PageCommand[][] = [
  [rotateLeft, rotateRight, remove],
  [duplicate, insertBlank, insertFile, replacePages],
  [extractPages, split],
];

/** What the mouse does by dragging stands in menus only. */
export const pageMenu = (): PageCommand[][] =>
  [...pageCommands, toolPageCommands(), [moveToStart, moveToEnd]].filter((group) => group.length);

/** The pages that the command would work on now. */
function pagesFor(document: OpenDocument) {
  const selected = edits.selectedIndices(document);
  // Nobody reads a page while all are being put in order.
  const takesCurrent = selected.length === 0 && !isPagesPanelLarge.value;
  return takesCurrent ? [document.currentPage.value] : selected;
}

/** Why it cannot be done now; nothing if it can. */
export function whyOff(command: PageCommand, document: OpenDocument) {
  const reason = command.whyOff?.(document);
  if (reason || !command.needs) return reason;
  const pages = pagesFor(document);
  if (pages.length === 0) return text().selectFirst;
  const areNeighbours = pages.at(-1)! - pages[0]! === pages.length - 1;
  return command.needs === 'pages' || areNeighbours ? undefined : text().selectNeighbours;
}

export async function performOnPages(command: PageCommand, document: OpenDocument) {
  // Quick repeated keys: each acts on what the one before has left, or they would hit other pages.
  await document.settled();
  const reason = whyOff(command, document);
  if (reason) return refuse(reason);
  const pages = pagesFor(document);
  await attempt(command, () => command.run(document, pages));
}
