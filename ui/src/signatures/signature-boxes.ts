import { effect } from '@preact/signals';
import type { SignatureReport } from '../bridge/signatures';
import { type PageLayer, putAt } from '../viewer/layers';
import type { Rect } from '../viewer/places';
import { checkOf } from './checking';
import { findingOf, signerOf } from './judgement';
import { originOf, peopleOf } from './later';
import { isSigned } from './signed';
import { text } from './texts';
import './signatures.css';

/**
 * Signatures on their pages; a click opens what is known of them. What was added later is marked: a
 * bar beside the paper tells it from whatever the paper shows itself.
 */
export const signatureBoxes: PageLayer = {
  kind: 'fields',
  show({ document, index, element, above }) {
    return effect(() => {
      if (!isSigned(document)) return;
      const check = checkOf(document);
      const boxes = check.boxes.value.filter(({ page }) => page === index.value);
      const reports = check.reports.value ?? [];
      const buttons = boxes.map(({ fieldName, rect }) => {
        const report = reports.find((other) => other.fieldName === fieldName);
        const button = window.document.createElement('button');
        button.className = 'signature-box';
        button.ariaLabel = text().signatureOf(report ? signerOf(report) : fieldName);
        button.title = report ? boxTitle(report, reports) : text().checking;
        button.classList.toggle('chosen', check.chosen.value === fieldName);
        if (report) button.dataset.finding = findingOf(report);
        button.addEventListener('click', () => check.open(fieldName));
        putAt(button, rect);
        return button;
      });
      // What came after several signatures is told with the last of them, which lies above.
      const places = reports.flatMap((report) =>
        report.laterPlaces
          .filter(({ page }) => page === index.value)
          .map(({ rect, fieldName }) => ({ rect, title: originOf(fieldName, report, reports) })),
      );
      const marks = markers('later-marks', places);
      const bars = markers(
        'later-bars',
        places.map(({ rect, title }) => ({ rect: { ...rect, x: 0, width: 1 }, title })),
      );
      above.replaceChildren(bars);
      element.replaceChildren(marks, ...buttons);
    });
  },
};

/** What it shows can look like a part of the document that others had signed before. */
function boxTitle(report: SignatureReport, reports: readonly SignatureReport[]) {
  const former = peopleOf(reports.slice(0, reports.indexOf(report))).at(-1);
  const finding = text().findings[findingOf(report)];
  return former ? `${originOf(report.fieldName, former, reports)}. ${finding}` : finding;
}

/** Pieces that look like one where they meet. */
function markers(className: string, places: readonly { rect: Rect; title: string }[]) {
  const group = window.document.createElement('div');
  group.className = className;
  group.append(
    ...places.map(({ rect, title }) => {
      const piece = window.document.createElement('i');
      piece.title = title;
      putAt(piece, rect);
      return piece;
    }),
  );
  return group;
}
