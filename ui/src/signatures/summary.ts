import type { LaterAddition, LaterPlace, SignatureReport } from '../bridge/signatures';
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
import { nameOf, peopleOf, unawareSigner, unawareSigners } from './later';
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
  const { laterPlaces = [], laterAdditions = [] } = unawareSigner(reports) ?? {};
  const later = pagesOf(laterPlaces);
  const marked = laterAdditions.filter(({ page }) => laterPlaces.some((place) => place.page === page));
  return [
    text().summaries[finding](names),
    finding === 'unclear' && later.length > 0 && text().laterIsMarked(later, ''),
    finding === 'changed' && marked.length > 0 && text().isMarked(namesOf(marked)),
    isOwnChange && text().isDrawnOn,
    !isOwnChange && finding !== 'unclear' && text().doNotRely(names),
    finding === 'changed' && covering && text().isCovered(covering.name, covering.page),
  ];
}

function soundSummary(finding: Finding, reports: readonly SignatureReport[]) {
  const people = peopleOf(reports);
  const signers = people.length > 0 ? people : reports;
  const later = laterThan(signers);
  const isUnchanged = finding === 'unchanged' && later.length === 0;
  return [
    ...warningsOf(signers),
    isUnchanged && people.length < 2
      ? text().summaries.unchanged(namesWith(finding, reports))
      : text().signedInTurn(signers.map((report) => nameOf(report, reports))),
    isUnchanged && people.length > 1 && text().otherwiseUnchanged,
    ...later,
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
 * Whose ink is where: what came later must not pass for signed, however harmless it looks. Only the
 * marks tell what it says: words about it would have to be read from the file, which can lie.
 */
function laterThan(signers: readonly SignatureReport[]) {
  const [first, ...others] = unawareSigners(signers);
  if (!first) return [];
  const { laterPlaces: places, laterAdditions: additions } = first;
  const unseen = additions.filter((addition) => !places.some(({ page }) => page === addition.page));
  const after = signers.length > 1 ? nameOf(first, signers) : '';
  return [
    places.length > 0 && text().laterIsMarked(pagesOf(places), after),
    unseen.length > 0 && text().isUnseen(namesOf(unseen)),
    (others.length > 0 || new Set(places.map(({ fieldName }) => fieldName)).size > 1) &&
      text().pointAtBars,
  ];
}

const pagesOf = (things: readonly { page: number | null }[]) =>
  pageNumbers(things.flatMap(({ page }) => page ?? []));

/** What nobody may overlook, before all names, which can be long. */
export function warningsOf(signers: readonly SignatureReport[]) {
  const [first, ...others] = unawareSigners(signers);
  if (!first) return [];
  const unclear = pagesOf(first.laterAdditions.filter(({ isUnclear }) => isUnclear));
  const pink = pagesOf(first.laterPlaces.filter(({ isPagePink }) => isPagePink));
  // Whoever signed later vouches for what came with it, and is named there.
  const isUnsigned = ({ fieldName }: LaterPlace) => !fieldName;
  const unaware = others.filter(({ laterPlaces }) => laterPlaces.some(isUnsigned));
  const names = unaware.map((signer) => nameOf(signer, signers));
  const unsigned = pagesOf(unaware.flatMap(({ laterPlaces }) => laterPlaces.filter(isUnsigned)));
  return [
    names.length > 0 && text().norSigned(text().few(names), unsigned),
    unclear.length > 0 && text().isUnclear(unclear),
    pink.length > 0 && text().isPink(pink),
  ].filter((warning) => typeof warning === 'string');
}

const namesOf = (additions: readonly LaterAddition[]) => {
  const names = additions.map(({ kind, fieldName, page }) =>
    text().additions[kind](quoted(fieldName), `${(page ?? 0) + 1}`),
  );
  return text().few([...new Set(names)]);
};

const doubtsAbout = (signers: readonly SignatureReport[]) =>
  doubts.map((doubt) => {
    const doubtful = signers.filter((report) => doubtOf(report) === doubt);
    const names = doubtful.map((report) => nameOf(report, signers));
    return names.length > 0 && text().doubts[doubt](names, names.length === signers.length);
  });
