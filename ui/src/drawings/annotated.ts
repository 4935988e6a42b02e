import { type Changed, closePdf, restoreDocument, snapshotDocument } from '../bridge/documents';
import { readDocumentsWith } from '../bridge/command';
import { copyWithDrawings, layDrawings } from '../bridge/documents';
import { documents } from '../documents/documents';
import { type OpenDocument, type Page, changedPage } from '../documents/open-document';
import { texts } from '../language/language';
import { type Drawing, asInputs, without } from './drawings';

const text = texts({
  typedIsRefused: [
    'What you were typing is not in the document yet. Correct it or take it back first.',
    'Ono što ste kucali još nije u dokumentu. Prvo to ispravite ili poništite.',
  ],
});

// Drawings are no part of their document. Commands that make something of what is shown find them all
// the same, and know nothing of them.
readDocumentsWith((id, read) => {
  const document = documents.peek().find((one) => one.id === id);
  return document ? withDrawings(document, read) : read(id);
});

/**
 * `make` gets the id of a document that has the drawings in it. The document itself stays as it is,
 * with drawings that can be changed.
 */
export async function withDrawings<Made>(
  document: OpenDocument,
  make: (documentId: string) => Promise<Made>,
): Promise<Made> {
  // What is being typed is on the screen, and people expect it in the file.
  if (!(await document.typed.takeOverAll())) throw new Error(text().typedIsRefused);
  return withRecordedDrawings(document, make);
}

/** The same without what is being typed. */
export async function withRecordedDrawings<Made>(
  document: OpenDocument,
  make: (documentId: string) => Promise<Made>,
): Promise<Made> {
  await document.settled();
  const drawings = asInputs(document.drawings.recorded, document.pages.peek());
  if (drawings.length === 0) return make(document.id);
  const copy = await copyWithDrawings(document.id, { drawings });
  try {
    return await make(copy);
  } finally {
    await closePdf(copy);
  }
}

/**
 * For commands that change what lies on the pages, such as redaction: the drawings become part of the
 * document with the same step, and can be changed again when that is undone. All do, unless only some
 * are concerned.
 */
export function changeWithDrawings<Answer extends Changed>(
  document: OpenDocument,
  run: () => Promise<Answer>,
  arrange: (pages: readonly Page[], answer: Answer) => readonly Page[],
  isConcerned: (drawing: Drawing) => boolean = () => true,
): Promise<Answer> {
  let laid: readonly Drawing[] = [];
  const change = async () => {
    laid = document.drawings.recorded.filter(isConcerned);
    const drawings = asInputs(laid, document.pages.peek());
    if (drawings.length === 0) return run();
    const before = await snapshotDocument(document.id);
    try {
      await layDrawings(document.id, { drawings });
      return await run();
    } catch (failure) {
      await restoreDocument(document.id, { bytes: before });
      throw failure;
    } finally {
      before.release();
    }
  };
  // Their pages have new pictures, whatever else has changed.
  const isDrawnOn = (page: Page) => laid.some((drawing) => drawing.page === page.id);
  const arrangeAll = (pages: readonly Page[], answer: Answer) =>
    arrange(pages, answer).map((page) => (isDrawnOn(page) ? changedPage(page) : page));
  const isThere = (drawing: Drawing) => document.pages.peek().some(({ id }) => id === drawing.page);
  return document.change(change, arrangeAll, () => without(laid.filter(isThere).map(({ id }) => id)));
}
