import type { LaterPlace, SignatureReport } from '../bridge/signatures';
import { isDocumentTimestamp, signerOf } from './judgement';
import { quoted } from './names';
import { text } from './texts';

// Who has signed vouches for what was there by then: nobody is to take what came later for signed.

const shownName = (report: SignatureReport) => {
  const name = signerOf(report);
  return name ? quoted(name, 30) : text().somebody;
};

/** People can take one for the other: letters of several alphabets look alike. */
const areAlike = (one: SignatureReport, other: SignatureReport) =>
  signerOf(one) === signerOf(other) ||
  one.signerGuises.some((guise) => other.signerGuises.includes(guise));

const isBySame = (one: SignatureReport, other: SignatureReport) =>
  one === other || (!!one.signerFingerprint && one.signerFingerprint === other.signerFingerprint);

/** Somebody else of a name like this one signed as well. */
export const hasNamesake = (report: SignatureReport, reports: readonly SignatureReport[]) =>
  reports.some((other) => areAlike(other, report) && !isBySame(other, report));

/** People whose names look alike are told apart by those who issued their certificates. */
export function nameOf(report: SignatureReport, reports: readonly SignatureReport[]) {
  const name = shownName(report);
  if (!signerOf(report) || !hasNamesake(report, reports)) return name;
  const isFirst = isBySame(reports.find((other) => areAlike(other, report))!, report);
  return text().namesake(name, quoted(report.issuerName, 30), isFirst);
}

/** In the order in which they signed. Authorities sign for none. */
export const peopleOf = (reports: readonly SignatureReport[]) =>
  reports.filter((report) => !isDocumentTimestamp(report));

/** People who signed after this one. */
export const laterSigners = (report: SignatureReport, reports: readonly SignatureReport[]) =>
  peopleOf(reports.slice(reports.indexOf(report) + 1));

/** The last signature of each: whoever signs again has seen what came since the time before. */
export function lastOfEach(reports: readonly SignatureReport[]) {
  const people = peopleOf(reports);
  const signers = people.length > 0 ? people : reports;
  return signers.filter((report, index) => !signers.slice(index + 1).some((later) => isBySame(report, later)));
}

/** Who has not seen all that is there now. */
export const unawareSigners = (reports: readonly SignatureReport[]) =>
  lastOfEach(reports).filter((report) => report.laterPlaces.length + report.laterAdditions.length > 0);

/** The first of them. What he has not seen is marked. */
export const unawareSigner = (reports: readonly SignatureReport[]) => unawareSigners(reports)[0];

/** Of those who have not signed what stands there, the last one. */
export function lastBefore(place: LaterPlace, unaware: readonly SignatureReport[]) {
  const x = place.rect.x + place.rect.width / 2;
  const y = place.rect.y + place.rect.height / 2;
  const isThere = ({ page, fieldName, rect }: LaterPlace) =>
    page === place.page &&
    fieldName === place.fieldName &&
    Math.abs(x - rect.x - rect.width / 2) <= rect.width / 2 &&
    Math.abs(y - rect.y - rect.height / 2) <= rect.height / 2;
  return unaware.findLast(({ laterPlaces }) => laterPlaces.some(isThere)) ?? unaware[0]!;
}

/** Tells of a thing that came with the signature in this field, or with none after this one. */
export function originOf(
  fieldName: string,
  after: SignatureReport,
  reports: readonly SignatureReport[],
) {
  const signer = reports.find((report) => fieldName && report.fieldName === fieldName);
  const former = peopleOf(reports.slice(0, signer ? reports.indexOf(signer) : reports.indexOf(after) + 1));
  const names = (former.length > 0 ? former : [after]).map((report) => nameOf(report, reports));
  return text().addedAfter(text().few([...new Set(names)]), signer ? nameOf(signer, reports) : '');
}
