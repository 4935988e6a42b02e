import type { OpenDocument } from '../../documents/open-document';
import { fillingOf } from '../../forms/filling';
import { checkOf } from '../../signatures/checking';
import { findingOf, isSound } from '../../signatures/judgement';
import { isSigned } from '../../signatures/signed';
import { summaryOf } from '../../signatures/summary';
import { type Choice, isForSigning } from './certificates';
import type { Settings } from './settings';
import { text } from './texts';

/** Why this document takes no signature, whatever the person chooses. */
export function whyNotSigned(document: OpenDocument) {
  if (document.encrypted) return text().isProtected;
  if (!isSigned(document)) return undefined;
  const { reports, failure, isChangedByDrawings } = checkOf(document);
  if (isChangedByDrawings.value) return text().isDrawnOn;
  const found = reports.value?.map(findingOf);
  const takesMore = !found || (found.length > 0 && found.every(isSound));
  return takesMore && failure.value === undefined ? undefined : text().takesNoMore(summaryOf(reports.value ?? []));
}

/** The national authority's cards bring their own time-stamp server. */
const bringsServer = ({ info }: Choice) => /MUP/i.test(info?.issuer ?? '');

export function lacksServer(choice: Choice, settings: Settings) {
  return settings.hasTimestamp && !settings.timestampServer.trim() && !bringsServer(choice);
}

/** What would surprise people afterwards. */
export function concernsOf(document: OpenDocument, { info }: Choice) {
  return [
    info?.isExpired && text().isExpired,
    info?.isNotYetValid && text().isNotYetValid,
    info && !isForSigning(info) && text().isNotForSigning,
    fillingOf(document).isOpen && text().formStaysOpen,
    document.isUnsaved.value && text().takesUnsaved,
  ].filter((concern) => concern !== false && concern !== undefined);
}
