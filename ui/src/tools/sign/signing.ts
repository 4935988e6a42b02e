import { signal } from '@preact/signals';
import { unloadCertificate } from '../../bridge/certificates';
import { failureText } from '../../bridge/failure-text';
import { type SignatureMade, signPdf } from '../../bridge/signatures';
import { documents } from '../../documents/documents';
import type { OpenDocument } from '../../documents/open-document';
import { openInTabOf } from '../../files/reopening';
import { notifyWritten } from '../../files/written-files';
import type { Choice } from './certificates';
import { portalPlanOf } from './portal-plan';
import { settings, shownName } from './settings';
import type { Placement } from './signature-frame';
import { text } from './texts';

export interface SignatureResult extends SignatureMade {
  /** Opened from the signed file. */
  document: OpenDocument;
  wantedTimestamp: boolean;
  wantedLongTermData: boolean;
}

/** How the last signature went. */
export const lastResult = signal<SignatureResult | undefined>(undefined);

/** Signs the document into a file, which then takes over its tab. */
export async function sign(
  document: OpenDocument,
  choice: Choice,
  placement: Placement | undefined,
  path: string,
  pin: string,
) {
  await document.typed.takeOverAll();
  await document.work;
  const version = document.contentVersion;
  const { reason, place, contact, language, hasTimestamp, timestampServer, hasLongTermData } =
    settings.peek();
  const page = placement && document.pages.peek().findIndex(({ id }) => id === placement.page.id);
  if (page === -1) throw new Error(text().pageIsGone);
  const certificate = await choice.load();
  let made: SignatureMade;
  try {
    made = await signPdf({
      ...(await portalPlanOf(document).prepare(certificate.id, choice, placement)),
      documentId: document.id,
      certificateId: certificate.id,
      appearance: placement ? 'visible' : 'invisible',
      rect: placement ? { page: page!, ...placement.rect } : null,
      signerName: shownName.peek(),
      reason: reason.trim(),
      location: place.trim(),
      contactInfo: contact.trim(),
      language,
      outputPath: path,
      pin: pin || null,
      timestamp: hasTimestamp,
      tsaUrl: timestampServer.trim(),
      embedLtv: hasLongTermData,
    });
  } catch (failure) {
    throw new Error(signingFailure(failure));
  } finally {
    if (choice.source !== 'file') void unloadCertificate(certificate.id).catch(() => {});
  }
  // Somebody went on working meanwhile, or has closed the tab: that is not to be lost.
  const isAsSigned = version !== undefined && version === document.contentVersion;
  if (!documents.peek().includes(document)) return notifyWritten(text().signed, path);
  if (!isAsSigned) return notifyWritten(text().signedBefore, path);
  lastResult.value = {
    ...made,
    document: await openInTabOf(document, path),
    wantedTimestamp: hasTimestamp,
    wantedLongTermData: hasLongTermData,
  };
}

/** In words for people. Failures of a card bear a mark that says what can be done. */
export function signingFailure(failure: unknown) {
  const [, mark] = /\[(pin-incorrect|pin-final-try|pin-locked)\]/.exec(String(failure)) ?? [];
  if (mark === 'pin-incorrect') return text().wrongPin;
  if (mark === 'pin-final-try') return text().lastTry;
  if (mark === 'pin-locked') return text().isLocked;
  if (/TSP error|TSA /.test(String(failure))) return text().timestampFailed;
  return failureText(String(failure).replace('[preflight-recheck] ', ''));
}
