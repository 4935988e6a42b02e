import type { LaterAddition, SignatureReport } from '../bridge/signatures';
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

/** By whom came what this signer has not seen. */
export function addedBy(unaware: SignatureReport, reports: readonly SignatureReport[]) {
  const fields = new Set(unaware.laterPlaces.map(({ fieldName }) => fieldName));
  const signers = laterSigners(unaware, reports).filter(({ fieldName }) => fields.has(fieldName));
  return signers.length > 0 ? signers.map((signer) => nameOf(signer, reports)) : [text().somebody];
}

/** Small print may not push out what can be an amount. */
function shortened(words: string, longest: number) {
  if (words.length <= longest) return words;
  const start = words.slice(0, longest / 2);
  const numbers = words.slice(start.length).split(' ').filter((word) => /\p{N}/u.test(word));
  return [start.trim(), ...numbers.slice(-5)].join(' … ');
}

/**
 * What this signer has not seen, as people read it on the page. What lies on words or between them
 * comes first, then numbers, then what nobody foresaw, and each thing that looks like another one later.
 */
function weighedAdditions(report: SignatureReport, longest: number) {
  const known = new Set<string>();
  const weight = ({ words, lines, isOnLines, hasPlace, isUnclear }: LaterAddition) => {
    const isRepeated = known.has(words);
    known.add(words);
    if (isOnLines || lines.length > 1 || isUnclear) return 0;
    return (/\p{N}/u.test(words) ? 1 : 3) + (isRepeated ? 4 : 0) + (hasPlace ? 1 : 0);
  };
  return report.laterAdditions
    .map((addition) => ({ ...addition, weight: weight(addition) }))
    .sort((a, b) => a.weight - b.weight)
    .map(({ kind, fieldName, page, words, draws, lines, isOnLines, isUnclear, weight }) => {
      if (page === null) return { weight, told: text().unseen[kind](quoted(fieldName)) };
      const read = words ? [quoted(shortened(words, longest), Infinity)] : [];
      const shown = text().all([...read, ...(draws ? [text().drawing] : [])]) || text().gap;
      const beside = lines.length > 0 ? quoted(lines.join(' … '), longest) : '';
      const told = text().standing(shown, beside, isOnLines);
      return { weight, told: isUnclear ? text().unclear(told) : told };
    });
}

export const allAdditionsAfter = (report: SignatureReport) =>
  text().all(weighedAdditions(report, Infinity).map(({ told }) => told));

/** Only what looks harmless is counted. */
export function additionsAfter(report: SignatureReport) {
  const additions = weighedAdditions(report, 70);
  const count = Math.max(2, additions.filter(({ weight }) => weight < 2).length);
  const told = additions.map((addition) => addition.told);
  const left = told.length - count;
  return text().all(left < 2 ? told : [...told.slice(0, count), text().others(left)]);
}

/** Something new lies on what was signed. */
export const isWrittenOn = (reports: readonly SignatureReport[]) =>
  lastOfEach(reports).some((report) => report.laterAdditions.some(({ isOnLines }) => isOnLines));

/** Tells of a thing that came with the signature in this field, or with none. */
export function originOf(
  fieldName: string,
  after: SignatureReport,
  reports: readonly SignatureReport[],
) {
  const signer = fieldName && reports.find((report) => report.fieldName === fieldName);
  return text().addedAfter(nameOf(after, reports), signer ? nameOf(signer, reports) : '');
}
