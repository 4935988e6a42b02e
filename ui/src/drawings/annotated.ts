import { closePdf } from '../bridge/documents';
import { type OpenDocument, changedPage } from '../documents/open-document';
import { asInputs, without } from './drawings';

// Drawings are no part of their document. What needs them in it uses one of these two; what takes
// them as an argument needs neither.

/**
 * For commands that make files from an open document: `make` gets the id of one that has the drawings
 * in it. The document itself stays as it is, with drawings that can be changed.
 */
export async function withDrawings<Made>(
  document: OpenDocument,
  make: (documentId: string) => Promise<Made>,
): Promise<Made> {
  // Pages and drawings as they are between two changes.
  let work: Promise<unknown> | undefined;
  while (work !== document.work) await (work = document.work);
  const drawings = asInputs(document.drawings.recorded, document.pages.peek());
  if (drawings.length === 0) return make(document.id);
  const copy = await window.orvan.copyWithDrawings(document.id, drawings);
  try {
    return await make(copy);
  } finally {
    await closePdf(copy);
  }
}

/**
 * For commands that change what lies on the pages, such as redaction: makes the drawings part of the
 * document. They can be changed again when that one step is undone.
 */
export async function layDrawings(document: OpenDocument) {
  if (document.drawings.all.peek().length === 0) return;
  await document.change(
    async () => {
      const drawings = asInputs(document.drawings.recorded, document.pages.peek());
      return { meta: await window.orvan.layDrawings(document.id, drawings) };
    },
    (pages) =>
      pages.map((page) => (document.drawings.on(page).length > 0 ? changedPage(page) : page)),
    (pages) => without(pages.flatMap((page) => document.drawings.on(page).map(({ id }) => id))),
  );
}
