import { addCombineSource } from '../bridge/combine';
import { type MissingPart, closePdf, isDocumentSigned, missingPart } from '../bridge/documents';
import { fileName } from '../documents/open-document';
import { endsIn, pictureKinds } from '../files/file-dialogs';
import { texts } from '../language/language';
import { notifyFailure, warn } from '../widgets/notices';

/** What does not come along with the pages that are taken out of a file. */
export const takenText = texts(
  {
    end: (name: string) => `The end of “${name}” is missing, and perhaps pages with it.`,
    pages: (name: string) => `“${name}” has fewer pages than it says, so some may be lost.`,
    parts: (name: string) =>
      `Parts of “${name}” are damaged, so something may be missing on its pages.`,
    signatures: (name: string) =>
      `Pages taken from “${name}” still show its signatures, but are no longer signed.`,
  },
  {
    end: (name: string) => `Kraj datoteke „${name}“ nedostaje, a s njim možda i neke strane.`,
    pages: (name: string) =>
      `„${name}“ ima manje strana nego što u njoj piše, pa su neke možda izgubljene.`,
    parts: (name: string) =>
      `Delovi datoteke „${name}“ su oštećeni, pa na njenim stranama možda nešto nedostaje.`,
    signatures: (name: string) =>
      `Na stranama uzetim iz „${name}“ potpisi se i dalje vide, ali one više nisu potpisane.`,
  },
);

export type Loss = MissingPart | 'signatures';

/** Of a file that the engine has open. */
export async function lossesOf(id: string): Promise<Loss[]> {
  const [missing, isSigned] = await Promise.all([missingPart(id), isDocumentSigned(id)]);
  return [...(missing ? [missing] : []), ...(isSigned ? ['signatures' as const] : [])];
}

/** After the pages of this file have come into a document. */
export async function tellLosses(path: string) {
  if (endsIn(path, pictureKinds)) return;
  const { sourceId } = await addCombineSource(path);
  const losses = await lossesOf(sourceId).finally(() => closePdf(sourceId));
  for (const loss of losses)
    (loss === 'signatures' ? warn : notifyFailure)(takenText()[loss](fileName(path)));
}
