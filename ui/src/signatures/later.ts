import type { SignatureReport } from '../bridge/signatures';
import { isDocumentTimestamp, pageNumbers, signerOf } from './judgement';
import { quoted } from './names';
import { text } from './texts';

// Who has signed vouches for what was there by then: nobody is to take what came later for signed.

export function nameOf(report: SignatureReport) {
  const name = signerOf(report);
  return name ? quoted(name, 30) : text().somebody;
}

/** In the order in which they signed. Authorities sign for none. */
export const peopleOf = (reports: readonly SignatureReport[]) =>
  reports.filter((report) => !isDocumentTimestamp(report));

/** People who signed after this one. */
export const laterSigners = (report: SignatureReport, reports: readonly SignatureReport[]) =>
  peopleOf(reports.slice(reports.indexOf(report) + 1));

/**
 * Each once, with a signer who had not seen it: what came after the last one to have signed first,
 * then all else together.
 */
export function afterWhom<Item>(
  reports: readonly SignatureReport[],
  itemsOf: (report: SignatureReport) => readonly Item[],
) {
  const known = new Set<Item>();
  const groups = [...reports].reverse().map((report) => {
    const items = [...new Set(itemsOf(report))].filter((item) => !known.has(item));
    items.forEach((item) => known.add(item));
    return { signer: nameOf(report), items };
  });
  const [newest, ...others] = groups.filter(({ items }) => items.length > 0);
  if (others.length < 2) return [newest, ...others].filter((group) => group !== undefined);
  return [newest!, { ...others.at(-1)!, items: others.flatMap(({ items }) => items) }];
}

/** Something new can be read together with what was signed. */
export function touchedBy(reports: readonly SignatureReport[]) {
  const touches = reports.flatMap((report) => report.touchedLater);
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
  return text().addedAfter(nameOf(after), signer ? nameOf(signer) : '');
}
