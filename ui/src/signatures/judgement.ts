import type { SignatureReport } from '../bridge/signatures';

/**
 * What became of a signed document, from good to bad. "broken" is a signature that does not fit what
 * it stands for; "changed" one that does, but more was changed later than the signer allowed.
 */
const findings = ['unchanged', 'unclear', 'changed', 'broken'] as const;
export type Finding = (typeof findings)[number];

export function findingOf(report: SignatureReport): Finding {
  if (report.validity === 'invalidDigest') return 'broken';
  if (report.validity === 'unknown') return 'unclear';
  if (!report.documentIntact) return 'changed';
  return report.coversWholeDocument ? 'unchanged' : 'unclear';
}

/** The worst of them speaks for the document. */
export function worstFinding(reports: readonly SignatureReport[]): Finding {
  if (reports.length === 0) return 'unclear';
  const ranks = reports.map((report) => findings.indexOf(findingOf(report)));
  return findings[Math.max(...ranks)]!;
}

/** Made by an authority for the whole document, and by no person. */
export function isDocumentTimestamp({ subFilter }: SignatureReport) {
  return subFilter?.replace('/', '') === 'ETSI.RFC3161';
}

export function signerOf(report: SignatureReport) {
  return report.signerCommonName || report.signerSubject;
}

/** Without this, a certificate can bear any name. */
export function isSignerVerified(report: SignatureReport) {
  const isIssuerListed =
    report.serviceStatus === 'granted' &&
    report.revocationStatus === 'valid' &&
    report.qualifiedStatus !== 'notQualified';
  return report.trusted || report.qualifiedStatus === 'qualified' || isIssuerListed;
}

/** Each once, of those with this finding; authorities only where nobody else is there. */
export function signersWith(finding: Finding, reports: readonly SignatureReport[]) {
  const found = reports.filter((report) => findingOf(report) === finding);
  const people = found.filter((report) => !isDocumentTimestamp(report));
  return [...new Set((people.length ? people : found).map(signerOf))].filter(Boolean);
}
