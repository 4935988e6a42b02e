import { listBookmarks } from '../bridge/bookmarks';
import { combineDocuments } from '../bridge/combine';
import { asShown } from '../bridge/command';
import { discardTemporaryFile } from '../bridge/create';
import { type Loss, isDocumentSigned, missingPart } from '../bridge/documents';
import { failureText, isFailure } from '../bridge/failure-text';
import { documents } from '../documents/documents';
import { fileName } from '../documents/file-names';
import type { OpenDocument } from '../documents/open-document';
import { texts } from '../language/language';
import { isSigned } from '../signatures/signed';
import { notifyFailure, warn } from '../widgets/notices';

/** What does not come along with the pages that are taken out of a file. */
export const takenText = texts({
  end: (name: string) => [
    `The end of “${name}” is missing, and perhaps pages with it.`,
    `Kraj datoteke „${name}“ nedostaje, a s njim možda i neke strane.`,
  ],
  pages: (name: string) => [
    `“${name}” has fewer pages than it says, so some may be lost.`,
    `„${name}“ ima manje strana nego što u njoj piše, pa su neke možda izgubljene.`,
  ],
  parts: (name: string) => [
    `Parts of “${name}” are damaged, so something may be missing or wrong on its pages.`,
    `Delovi datoteke „${name}“ su oštećeni, pa na njenim stranama nešto možda nedostaje ili je pogrešno.`,
  ],
  protection: (name: string) => [
    `“${name}” is protected, but pages taken from it are not: they open without its password.`,
    `„${name}“ je zaštićen, ali strane uzete iz njega nisu: otvaraju se bez njegove lozinke.`,
  ],
  signatures: (name: string) => [
    `Pages taken from “${name}” still show its signatures, but are no longer signed.`,
    `Na stranama uzetim iz „${name}“ potpisi se i dalje vide, ali one više nisu potpisane.`,
  ],
  attachments: (names: string[]) => [
    `Attachments of the whole document were left out: ${names.join(', ')}.`,
    `Izostavljeni su prilozi celog dokumenta: ${names.join(', ')}.`,
  ],
});

const text = texts({
  isLocked: [
    'It is protected: open it in a tab with its password first.',
    'Zaštićen je: prvo ga otvorite u kartici pomoću lozinke.',
  ],
});

/** What people would miss in new files with some of a document's pages, for the end of a message. */
export const leftOut = (document: OpenDocument, attachments: string[]) =>
  (isSigned(document) ? ` ${takenText().signatures(document.name)}` : '') +
  leftOutAttachments(attachments);

export const leftOutAttachments = (names: string[]) =>
  names.length > 0 ? ` ${takenText().attachments(names)}` : '';

/** Why no pages could be taken out of a file. */
export const whyNotTaken = (failure: unknown) =>
  isFailure(failure, 'PasswordRequired') ? text().isLocked : failureText(failure);

/** Nothing is wrong with the file then. */
export const isHarmless = (loss: Loss) => loss === 'protection' || loss === 'signatures';

async function lossesOf({ id, encrypted }: OpenDocument): Promise<Loss[]> {
  const [missing, isSigned] = await Promise.all([missingPart(id), isDocumentSigned(id)]);
  const losses: Loss[] = encrypted ? ['protection'] : [];
  if (missing) losses.push(missing);
  return isSigned ? [...losses, 'signatures'] : losses;
}

/** The document of a tab, if that shows more than the file holds or tells without a password. */
const tabWithMore = (path: string) =>
  documents
    .peek()
    .find((one) => one.path.peek() === path && (one.isUnsaved.peek() || one.encrypted));

/**
 * For commands that take pages out of a file. Where it is open in a tab, people mean what they see
 * there: `take` gets a file with that, which is gone afterwards.
 */
export async function asInTab<Taken extends { losses: readonly Loss[] }>(
  path: string,
  take: (path: string) => Promise<Taken>,
): Promise<Taken> {
  const document = tabWithMore(path);
  if (!document) return take(path);
  const losses = await lossesOf(document);
  const copy = await asShown(document.id, async (sourceId) => {
    const pages = document.pages.peek().map((_, pageIndex) => ({ sourceId, pageIndex, rotation: 0 }));
    const bookmarks = await listBookmarks(sourceId);
    return combineDocuments({ request: { pages, bookmarks, outputPath: null } });
  });
  try {
    return { ...(await take(copy!)), losses };
  } finally {
    await discardTemporaryFile({ path: copy! });
  }
}

/** After the pages of this file have come into a document. */
export function tellLosses(path: string, losses: readonly Loss[]) {
  for (const loss of losses)
    (isHarmless(loss) ? warn : notifyFailure)(takenText()[loss](fileName(path)));
}
