import type { SignatureReport } from '../bridge/signatures';
import { isDocumentTimestamp, pageNumbers, signerOf } from './judgement';
import { personName } from './names';
import { text } from './texts';

// Who signs later vouches for other things than the first: nobody is to take them for one.

export const nameOf = (report: SignatureReport) => personName(signerOf(report)) || text().nameless;

/** Authorities sign for none. */
export const firstSigner = (reports: readonly SignatureReport[]) =>
  reports.find((report) => !isDocumentTimestamp(report));

/** People who signed after this one. */
export function laterSigners(report: SignatureReport | undefined, reports: readonly SignatureReport[]) {
  const later = report ? reports.slice(reports.indexOf(report) + 1) : [];
  return later.filter((one) => !isDocumentTimestamp(one));
}

/** Who they are, and on which pages their signatures stand. */
export function describeLater(
  later: readonly SignatureReport[],
  drawn: readonly { page: number; fieldName: string }[],
) {
  if (later.length === 0) return '';
  const fields = new Set(later.map(({ fieldName }) => fieldName));
  const places = drawn.filter(({ fieldName }) => fields.has(fieldName));
  return text().alsoSigned(later.map(nameOf), pageNumbers(places));
}
