import { type PagePlace, pagePlaces } from '../bridge/boxes';
import * as commands from '../bridge/pages';
import { isFailure } from '../bridge/failure-text';
import type { PageCrop } from '../bridge/pages';
import type { Changed } from '../bridge/documents';
import { newDrawing, put } from '../drawings/drawings';
import { staysOnPaper } from '../drawings/paper';
import { fileName } from '../documents/file-names';
import { type OpenDocument, type Page, changedAt, newPage } from '../documents/open-document';
import { type Rect, toPoints, wholePage } from '../viewer/places';
import { goToPage } from '../viewer/viewer-view';
import { FileFailure, warn } from '../widgets/notices';
import { orderAfterMove } from './selection';
import { asInTab, tellLosses, whyNotTaken } from './taken-pages';
import { text } from './texts';

// Each edit tells the document which of its former pages stand where afterwards, so that pictures
// of pages that only moved are kept. The sizes of new pages come with the command's answer.

const unknownSize = { width: 1, height: 1 };

function newPages(count: number) {
  return Array.from({ length: count }, () => newPage(unknownSize));
}

export function selectedIndices(document: OpenDocument): number[] {
  const selected = document.selection.value;
  return document.pages.value.flatMap((page, index) => (selected.has(page.id) ? [index] : []));
}

function selectResults(document: OpenDocument, indices: readonly number[]) {
  document.selectResults(indices.map((index) => document.pages.value[index]!.id));
}

/**
 * What is drawn on these pages stays on its place of the paper while they are turned or cropped:
 * `remember` belongs before the change, `redraw` is the one of `document.change`.
 */
export function drawingsOnPaper(document: OpenDocument, indices: readonly number[]) {
  let before: PagePlace[] | undefined;
  const drawingsOn = (index: number) => document.drawings.on(document.pages.peek()[index]!);
  return {
    async remember() {
      const areDrawnOn = indices.some((index) => drawingsOn(index).length > 0);
      if (areDrawnOn) before = await pagePlaces(document.id);
    },
    async redraw() {
      const places = before;
      if (!places) return [];
      const after = await pagePlaces(document.id);
      return indices.flatMap((index) =>
        put(...drawingsOn(index).map((one) => staysOnPaper(one, places[index]!, after[index]!))),
      );
    },
  };
}

function changeBoxes(document: OpenDocument, indices: number[], run: () => Promise<Changed>) {
  const paper = drawingsOnPaper(document, indices);
  return document.change(
    async () => {
      await paper.remember();
      return run();
    },
    (pages) => changedAt(pages, indices),
    paper.redraw,
  );
}

export function rotatePages(document: OpenDocument, indices: number[], degrees: 90 | -90) {
  return changeBoxes(document, indices, () => commands.rotatePages(document.id, { indices, delta: degrees }));
}

/** Afterwards the next page is selected, if any was. */
export async function deletePages(document: OpenDocument, indices: number[]) {
  const removed = new Set(indices);
  const hadSelection = document.selection.value.size > 0;
  const wasReadingThem = removed.has(document.currentPage.value);
  await document.change(
    () => commands.deletePages(document.id, { indices }),
    (pages) => pages.filter((_, index) => !removed.has(index)),
  );
  const last = document.pages.value.length - 1;
  if (!hadSelection) return;
  const next = Math.min(indices[0]!, last);
  selectResults(document, [next]);
  if (wasReadingThem) goToPage(document, next);
}

export async function movePages(document: OpenDocument, indices: number[], target: number) {
  const order = orderAfterMove(document.pages.value.length, indices, target);
  if (order.every((from, to) => from === to)) return;
  await document.change(
    () => commands.movePages(document.id, { newOrder: order }),
    (pages) => order.map((from) => pages[from]!),
  );
}

export async function duplicatePages(document: OpenDocument, indices: number[]) {
  const { insertedIndices } = await document.change(
    () => commands.duplicatePages(document.id, { indices }),
    (pages, answer) => answer.insertedIndices.reduce(insertOne, pages),
    // Each copy stands behind its page.
    (pages, answer) =>
      answer.insertedIndices.flatMap((index) =>
        put(
          ...document.drawings
            .on(pages[index - 1]!)
            .map((drawing) => newDrawing({ ...drawing, page: pages[index]!.id })),
        ),
      ),
  );
  selectResults(document, insertedIndices);
}

function insertOne(pages: readonly Page[], at: number): readonly Page[] {
  return pages.toSpliced(at, 0, ...newPages(1));
}

/** A page like its neighbour, as that is what the document is made of. */
export async function insertBlankPage(document: OpenDocument, at: number) {
  const { width, height } = document.pages.value[Math.max(at - 1, 0)]!;
  await document.change(
    () => commands.insertBlankPage(document.id, { atIndex: at, widthPts: width, heightPts: height }),
    (pages) => insertOne(pages, at),
  );
  selectResults(document, [at]);
}

/** Files one after the other; afterwards all their pages are selected. Answers how many there are. */
export async function insertFiles(document: OpenDocument, start: number, paths: string[]) {
  let end = start;
  for (const path of paths) end += await replacePages(document, end, 0, path);
  selectResults(
    document,
    Array.from({ length: end - start }, (_, offset) => start + offset),
  );
  return end - start;
}

/** The pages of a file take the place of so many neighbours. Answers how many there are. */
export async function replacePages(document: OpenDocument, start: number, count: number, path: string) {
  try {
    const { insertedCount, losses, endsStandardsClaim } = await asInTab(path, (file) =>
      document.change(
        () =>
          count > 0
            ? commands.replacePages(document.id, { start, count, path: file })
            : commands.insertPagesFromFile(document.id, { atIndex: start, path: file }),
        (pages, answer) => pages.toSpliced(start, count, ...newPages(answer.insertedCount)),
      ),
    );
    tellLosses(path, losses);
    if (endsStandardsClaim) warn(text().endsStandardsClaim);
    return insertedCount;
  } catch (failure) {
    if (isFailure(failure, 'SignedDocumentReadOnly')) throw failure;
    throw new FileFailure(text().notInserted(fileName(path), whyNotTaken(failure)), `inserting ${path}`);
  }
}

function partOf({ rectPts, rotation }: PageCrop, area: Rect) {
  return toPoints({ media: rectPts, visible: rectPts, rotation }, 'visible', area);
}

/** `area` is in fractions of the page as displayed, from its top-left corner. */
export function cropPages(document: OpenDocument, indices: number[], area: Rect) {
  return changeBoxes(document, indices, async () => {
    // Showing the whole page first tells where its visible part lies.
    const { previous } = await commands.cropPages(document.id, { indices, rect: wholePage });
    try {
      const crops = previous.map((crop) => ({ ...crop, rectPts: partOf(crop, area) }));
      return await commands.restoreCrops(document.id, { crops });
    } catch (failure) {
      await commands.restoreCrops(document.id, { crops: previous });
      throw failure;
    }
  });
}

export function showWholePages(document: OpenDocument, indices: number[]) {
  return changeBoxes(document, indices, () => commands.cropPages(document.id, { indices, rect: wholePage }));
}
