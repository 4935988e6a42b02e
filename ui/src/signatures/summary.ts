import type { SignatureReport } from '../bridge/signatures';
import {
  type Finding,
  coveringOf,
  doubtOf,
  doubts,
  isDocumentTimestamp,
  isSound,
  pageNumbers,
  signaturesWith,
  signerOf,
  worstFinding,
} from './judgement';
import { addedBy, additionsAfter, isWrittenOn, nameOf, peopleOf, unawareSigner, unawareSigners } from './later';
import { quoted } from './names';
import { text } from './texts';

/**
 * What all signatures together say, for somebody who has ten seconds: the worst first, a few names
 * of many, and each sentence true by itself.
 */
export function summaryOf(reports: readonly SignatureReport[], isOwnChange = false) {
  if (reports.length === 0) return text().unreadable;
  const finding = worstFinding(reports);
  const sentences = isSound(finding)
    ? soundSummary(finding, reports)
    : unsoundSummary(finding, reports, isOwnChange);
  return sentences.filter(Boolean).join(' ');
}

function unsoundSummary(
  finding: 'unclear' | 'changed' | 'broken',
  reports: readonly SignatureReport[],
  isOwnChange: boolean,
) {
  const names = namesWith(finding, reports);
  const covering = coveringOf(reports, reports);
  const later = finding === 'unclear' ? laterPages(unawareSigner(reports)) : [];
  return [
    text().summaries[finding](names),
    later.length > 0 && text().laterIsMarked(later),
    isOwnChange && text().isDrawnOn,
    !isOwnChange && finding !== 'unclear' && text().doNotRely(names),
    finding === 'changed' && covering && text().isCovered(covering.name, covering.page),
  ];
}

function soundSummary(finding: Finding, reports: readonly SignatureReport[]) {
  const people = peopleOf(reports);
  const signers = people.length > 0 ? people : reports;
  const isOnlySigned = finding === 'unchanged' && !isWrittenOn(reports);
  return [
    laterMarks(signers),
    people.length > 1 && text().signedInTurn(people.map((report) => nameOf(report, reports))),
    people.length > 1 && isOnlySigned && !unawareSigner(reports) && text().otherwiseUnchanged,
    people.length < 2 && isOnlySigned && text().summaries.unchanged(namesWith(finding, reports)),
    ...doubtsAbout(signers),
  ];
}

function namesWith(finding: Finding, reports: readonly SignatureReport[]) {
  const names = signaturesWith(finding, reports).map((report) =>
    isDocumentTimestamp(report) ? text().server(quoted(signerOf(report))) : nameOf(report, reports),
  );
  return text().few(names);
}

/**
 * Whose ink is where: what came later must not pass for signed, however harmless it looks. Nor may it
 * pass for signed by those in between, whose own ink is marked as well.
 */
function laterMarks(signers: readonly SignatureReport[]) {
  const [first, ...others] = unawareSigners(signers);
  if (!first) return undefined;
  const added = additionsAfter(first);
  const sentences = [text().isMarked(nameOf(first, signers), laterPages(first), added)];
  if (others.length > 0) {
    const names = others.map((signer) => nameOf(signer, signers));
    sentences.push(text().norSigned(text().few(addedBy(others.at(-1)!, signers)), text().few(names)));
  }
  if (addedBy(first, signers).length > 1) sentences.push(text().pointAtBars);
  const pinkPages = first.laterPlaces.filter(({ isPagePink }) => isPagePink).map(({ page }) => page);
  if (pinkPages.length > 0) sentences.push(text().isPink(pageNumbers(pinkPages)));
  return sentences.join(' ');
}

const laterPages = (unaware: SignatureReport | undefined) =>
  pageNumbers(unaware?.laterPlaces.map(({ page }) => page) ?? []);

const doubtsAbout = (signers: readonly SignatureReport[]) =>
  doubts.map((doubt) => {
    const doubtful = signers.filter((report) => doubtOf(report) === doubt);
    const names = doubtful.map((report) => nameOf(report, signers));
    return names.length > 0 && text().doubts[doubt](names, names.length === signers.length);
  });
