import type { Loss } from '../bridge/documents';
import { fileName } from '../documents/open-document';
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

/** After the pages of this file have come into a document. */
export function tellLosses(path: string, losses: readonly Loss[]) {
  for (const loss of losses)
    (loss === 'signatures' ? warn : notifyFailure)(takenText()[loss](fileName(path)));
}
