import type { LaterAddition, SignatureReport } from '../bridge/signatures';
import { quoted, seenText } from './names';

/**
 * What became of a signed document, from good to bad. "commented" and "filled" mean that comments or
 * values in fields came later, as it was allowed, "broken" is a signature that does not fit what it
 * stands for, and "changed" one that does, but more was changed later than the signer allowed.
 */
const findings = ['unchanged', 'commented', 'filled', 'unclear', 'changed', 'broken'] as const;
export type Finding = (typeof findings)[number];

export function findingOf(report: SignatureReport): Finding {
  if (report.validity === 'invalidDigest') return 'broken';
  if (report.validity === 'unknown') return 'unclear';
  if (!report.documentIntact) return 'changed';
  if (!report.coversWholeDocument) return 'unclear';
  const hasLater = (wanted: LaterAddition['kind']) =>
    report.laterAdditions.some(({ kind }) => kind === wanted);
  return hasLater('field') ? 'filled' : hasLater('comment') ? 'commented' : 'unchanged';
}

/** Whether every signature holds for what is seen now. */
export function isSound(
  finding: Finding | undefined,
): finding is 'unchanged' | 'commented' | 'filled' {
  return finding === 'unchanged' || finding === 'commented' || finding === 'filled';
}

/** The worst of them speaks for the document. */
export function worstFinding(reports: readonly SignatureReport[]): Finding {
  // A time-stamp that cannot be checked proves nothing, and takes nothing from what people signed.
  const isIdle = (report: SignatureReport) =>
    isDocumentTimestamp(report) && findingOf(report) === 'unclear';
  const weighty = reports.filter((report) => !isIdle(report));
  if (weighty.length === 0) return 'unclear';
  return findings[Math.max(...weighty.map((report) => findings.indexOf(findingOf(report))))]!;
}

/** What others will find once something came after this signature that nobody allowed. */
export function asChanged(report: SignatureReport): SignatureReport {
  if (findingOf(report) === 'broken') return report;
  return {
    ...report,
    documentIntact: false,
    coversWholeDocument: false,
    qualifiedStatus: 'notQualified',
    qualifiedMessageKey: 'validation.qualified.message.invalidCrypto',
  };
}

/** What can be said against a signer's certificate, the gravest first. */
export const doubts = ['revoked', 'expired', 'notYetValid', 'exchangeable', 'unverified'] as const;
type Doubt = (typeof doubts)[number];

export function doubtOf(report: SignatureReport): Doubt | undefined {
  if (report.revocationStatus === 'revoked') return 'revoked';
  if (isSignerVerified(report)) return undefined;
  return report.certificateFlaw ?? 'unverified';
}

/** The gravest of all signers. */
export function worstDoubt(reports: readonly SignatureReport[]) {
  const found = speakers(reports).map(doubtOf);
  return doubts.find((doubt) => found.includes(doubt));
}

/** Made by an authority for the whole document, and by no person. */
export function isDocumentTimestamp({ subFilter }: SignatureReport) {
  return subFilter?.replace('/', '') === 'ETSI.RFC3161';
}

/** For a sentence, nameOf() says it. */
export function signerOf(report: SignatureReport) {
  return seenText(report.signerCommonName ?? '') || seenText(report.signerSubject ?? '');
}

/** Without this, a certificate can bear any name. */
function isSignerVerified(report: SignatureReport) {
  const isIssuerListed =
    report.serviceStatus === 'granted' &&
    report.revocationStatus === 'valid' &&
    report.qualifiedStatus !== 'notQualified';
  return report.trusted || report.qualifiedStatus === 'qualified' || isIssuerListed;
}

/** Who among all signers hides what these have signed, and on which page; the first of them. */
export function coveringOf(reports: readonly SignatureReport[], all: readonly SignatureReport[]) {
  const covered = reports.flatMap((report) => report.coveredLater)[0];
  const culprit = all.find((report) => report.fieldName === covered?.fieldName);
  return covered && { page: covered.page + 1, name: culprit ? quoted(signerOf(culprit)) : '' };
}

/** Each once, as people count them. */
export const pageNumbers = (pages: readonly number[]) =>
  [...new Set(pages)].sort((a, b) => a - b).map((page) => `${page + 1}`);

/** People; authorities only where nobody else is there. */
function speakers(reports: readonly SignatureReport[]) {
  const people = reports.filter((report) => !isDocumentTimestamp(report));
  return people.length ? people : reports;
}

/** One for each signer, of those with this finding. */
export function signaturesWith(finding: Finding, reports: readonly SignatureReport[]) {
  const found = speakers(reports.filter((report) => findingOf(report) === finding));
  const signers = new Map(
    found.map((report) => [`${signerOf(report)} ${report.signerFingerprint}`, report]),
  );
  return [...signers.values()].filter(signerOf);
}
