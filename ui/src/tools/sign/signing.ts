import { signal } from '@preact/signals';
import type { FailureCode } from '../../../native-names';
import { asShown } from '../../bridge/command';
import { failureText, isFailure } from '../../bridge/failure-text';
import { type SignatureMade, signPdf } from '../../bridge/signatures';
import { documents } from '../../documents/documents';
import type { OpenDocument } from '../../documents/open-document';
import { openInTabOf } from '../../files/reopening';
import { notifyWritten } from '../../files/written-files';
import type { Placement } from '../../signatures/asked-place';
import { type Choice, letGo } from './certificates';
import { portalPlanOf } from './portal-plan';
import { boxLanguage, settings, shownName } from './settings';
import { text } from './texts';

export interface SignatureResult extends SignatureMade {
  /** Opened from the signed file. */
  document: OpenDocument;
  wantedTimestamp: boolean;
  wantedLongTermData: boolean;
}

/** How the last signature went. */
export const lastResult = signal<SignatureResult | undefined>(undefined);

/** Keys of the choices whose cards have said that one more wrong PIN locks them. */
const onLastTry = new Set<string>();
export const isOnLastTry = ({ key }: Choice) => onLastTry.has(key);

/** In either language, and however people or other programs join it to a name. */
const signedAlready = /^(.+?)( \(|[-_ ])(signed|potpisan)(?:[-_ ](\d{1,3}))?(\)?)$/i;

/** For the file to be made; a further signature gets a number instead of another "(signed)". */
export function signedName(name: string, isSigned: boolean) {
  const parts = isSigned && signedAlready.exec(name);
  if (!parts) return `${name} (${text().suffix})`;
  const [, start, joint, word, number = '1', end] = parts;
  return `${start}${joint}${word}${joint![0]}${Number(number) + 1}${end}`;
}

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
  const drawings = document.drawings.recorded;
  const { reason, place, contact, hasTimestamp, timestampServer, hasLongTermData } = settings.peek();
  const page = placement && document.indexOf(placement.page);
  if (page === -1) throw new Error(text().pageIsGone);
  const certificate = await choice.load();
  let made: SignatureMade;
  try {
    made = await asShown(document.id, async (documentId) =>
      signPdf({ request: {
        ...(await portalPlanOf(document).prepare(documentId, certificate.id, choice, placement)),
        documentId,
        certificateId: certificate.id,
        appearance: placement ? 'visible' : 'invisible',
        rect: placement ? { page: page!, ...placement.rect } : null,
        signerName: shownName.peek(),
        reason: reason.trim(),
        location: place.trim(),
        contactInfo: contact.trim(),
        language: boxLanguage.peek(),
        outputPath: path,
        pin: pin || null,
        timestamp: hasTimestamp,
        tsaUrl: timestampServer.trim(),
        // Nobody tells anything about a certificate that vouches for itself.
        embedLtv: hasLongTermData && certificate.issuer !== certificate.subject,
      } }),
    );
    onLastTry.delete(choice.key);
  } catch (failure) {
    if (isFailure(failure, 'LastPinTry')) onLastTry.add(choice.key);
    throw new Error(signingFailure(failure));
  } finally {
    letGo(choice, certificate);
  }
  // Somebody went on working meanwhile, or has closed the tab: that is not to be lost.
  const isAsSigned =
    version !== undefined &&
    version === document.contentVersion &&
    drawings === document.drawings.all.peek();
  if (!documents.peek().includes(document)) return notifyWritten(text().signed, path);
  if (!isAsSigned) return notifyWritten(text().signedBefore, path);
  lastResult.value = {
    ...made,
    document: await openInTabOf(document, path),
    wantedTimestamp: hasTimestamp,
    wantedLongTermData: hasLongTermData,
  };
}

/** In words for people, who can often do something about it. */
export function signingFailure(failure: unknown) {
  const remedies = Object.entries(text().remedies) as [FailureCode, string][];
  return remedies.find(([code]) => isFailure(failure, code))?.[1] ?? failureText(failure);
}
