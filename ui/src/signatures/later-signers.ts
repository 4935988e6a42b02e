import type { SignatureReport } from '../bridge/signatures';
import { isDocumentTimestamp, signerOf } from './judgement';
import { quoted } from './names';
import { text } from './texts';

// Who signs later vouches for other things than the first: nobody is to take them for one.

export function nameOf(report: SignatureReport) {
  const name = signerOf(report);
  return name ? quoted(name) : text().nameless;
}

/** Authorities sign for none. */
export const firstSigner = (reports: readonly SignatureReport[]) =>
  reports.find((report) => !isDocumentTimestamp(report));

/** People who signed after this one. */
export function laterSigners(report: SignatureReport | undefined, reports: readonly SignatureReport[]) {
  const later = report ? reports.slice(reports.indexOf(report) + 1) : [];
  return later.filter((one) => !isDocumentTimestamp(one));
}
