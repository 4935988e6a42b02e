import type { LaterAddition, SignatureReport } from '../bridge/signatures';
import { isDocumentTimestamp, pageNumbers, signerOf } from './judgement';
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
  lastOfEach(reports).filter((report) => report.laterPlaces.length > 0);

/** The first of them. What he has not seen is marked. */
export const unawareSigner = (reports: readonly SignatureReport[]) => unawareSigners(reports)[0];

/** By whom came what this signer has not seen. */
export function addedBy(unaware: SignatureReport, reports: readonly SignatureReport[]) {
  const fields = new Set(unaware.laterPlaces.map(({ fieldName }) => fieldName));
  const signers = laterSigners(unaware, reports).filter(({ fieldName }) => fields.has(fieldName));
  return signers.length > 0 ? signers.map((signer) => nameOf(signer, reports)) : [text().somebody];
}

/**
 * Each once, with a signer who had not seen it: what came after the last one to have signed first,
 * then all else together.
 */
export function afterWhom<Item>(
  reports: readonly SignatureReport[],
  itemsOf: (report: SignatureReport) => readonly Item[],
) {
  const known = new Set<Item>();
  const groups = [...lastOfEach(reports)].reverse().map((report) => {
    const items = [...new Set(itemsOf(report))].filter((item) => !known.has(item));
    items.forEach((item) => known.add(item));
    return { signer: nameOf(report, reports), items };
  });
  const [newest, ...others] = groups.filter(({ items }) => items.length > 0);
  if (others.length < 2) return [newest, ...others].filter((group) => group !== undefined);
  return [newest!, { ...others.at(-1)!, items: others.flatMap(({ items }) => items) }];
}

/** The words in or beside which something new stands, each once. */
export const linesOf = (additions: readonly LaterAddition[]) =>
  [...new Set(additions.flatMap(({ lines }) => lines))].map((line) => quoted(line, 70));

/** Something new can be read together with what was signed. */
export function touchedBy(reports: readonly SignatureReport[]) {
  const touches = lastOfEach(reports).flatMap((report) => report.touchedLater);
  return { pages: pageNumbers(touches.map(({ page }) => page)), lines: linesOf(touches) };
}

/** Tells of a thing that came with the signature in this field, or with none. */
export function originOf(
  fieldName: string,
  after: SignatureReport,
  reports: readonly SignatureReport[],
) {
  const signer = fieldName && reports.find((report) => report.fieldName === fieldName);
  return text().addedAfter(nameOf(after, reports), signer ? nameOf(signer, reports) : '');
}
