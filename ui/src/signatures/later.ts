import type { SignatureReport } from '../bridge/signatures';
import { isDocumentTimestamp, pageNumbers, signerOf } from './judgement';
import { quoted } from './names';
import { text } from './texts';

// Who has signed vouches for what was there by then: nobody is to take what came later for signed.

const shownName = (report: SignatureReport) => {
  const name = signerOf(report);
  return name ? quoted(name, 30) : text().somebody;
};

const lettersOf = (foreign: string, latin: string) => {
  const others = latin.split(' ');
  return new Map(foreign.split(' ').map((letter, index) => [letter, others[index]!]));
};
/** As they look, and as they are read: both can pass for another name. */
const alphabets = [
  lettersOf(
    'а в е к м н о р с т у х ѕ і ј ԁ һ α β ε η ι κ μ ν ο ρ τ υ χ ı',
    'a b e k m h o p c t y x s i j d h a b e n i k m v o p t u x i',
  ),
  lettersOf(
    'а б в г д ђ đ е ж з и ј к л љ м н њ о п р с т ћ у ф х ц ч џ ш',
    'a b v g d dj dj e z z i j k l lj m n nj o p r s t c u f h c c dz s',
  ),
];

/** The same for names that people take for one: with or without accents, in any order. */
const readingsOf = (name: string) =>
  alphabets.map((alphabet) =>
    [...name.toLowerCase().normalize('NFKD').replace(/\p{M}/gu, '')]
      .map((letter) => alphabet.get(letter) ?? letter)
      .join('')
      .split(/[^a-z\d]+/)
      .sort()
      .join(' ')
      .trim(),
  );

function areAlike(one: string, other: string) {
  const readings = readingsOf(other);
  return one === other || readingsOf(one).some((reading) => reading !== '' && readings.includes(reading));
}

const isBySame = (one: SignatureReport, other: SignatureReport) =>
  one === other || (!!one.signerFingerprint && one.signerFingerprint === other.signerFingerprint);

/** Tells people of one name apart: only the first of them is called by nothing else. */
export function nameOf(report: SignatureReport, reports: readonly SignatureReport[]) {
  const name = shownName(report);
  const first = reports.find((other) => areAlike(shownName(other), name));
  return !first || isBySame(first, report) || !signerOf(report) ? name : text().namesake(name);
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

/** Something new can be read together with what was signed. */
export function touchedBy(reports: readonly SignatureReport[]) {
  const touches = lastOfEach(reports).flatMap((report) => report.touchedLater);
  const lines = new Set(touches.flatMap(({ lines }) => lines));
  return { pages: pageNumbers(touches.map(({ page }) => page)), lines: [...lines].map((line) => quoted(line, 70)) };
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
