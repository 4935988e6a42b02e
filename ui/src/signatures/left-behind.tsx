import type { OpenDocument } from '../documents/open-document';
import { checkOf } from './checking';
import { unawareSigner } from './later';
import { isSigned } from './signed';
import { text } from './texts';

/** Marks are no part of the document: what is made from it shows as signed what came later. */
export function whatIsUnmarked(document: OpenDocument) {
  const reports = isSigned(document) ? checkOf(document).reports.value : undefined;
  return reports && unawareSigner(reports)?.laterPlaces.length ? text().withoutMarks : undefined;
}

/** Says so in the dialogs that make it. */
export function UnmarkedHint({ document }: { document: OpenDocument }) {
  const hint = whatIsUnmarked(document);
  return hint ? <p class="field-hint">{hint}</p> : null;
}
