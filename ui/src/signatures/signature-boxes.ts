import { effect } from '@preact/signals';
import { type PageLayer, putAt } from '../viewer/layers';
import type { Rect } from '../viewer/places';
import { checkOf } from './checking';
import { findingOf, signerOf } from './judgement';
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
        button.title = report ? text().findings[findingOf(report)] : text().checking;
        button.classList.toggle('chosen', check.chosen.value === fieldName);
        if (report) button.dataset.finding = findingOf(report);
        button.addEventListener('click', () => check.open(fieldName));
        putAt(button, rect);
        return button;
      });
      const places = reports
        .flatMap((report) => report.laterPlaces)
        .filter(({ page }) => page === index.value);
      const marks = markers('later-marks', places.map(({ rect }) => rect));
      const bars = markers('later-bars', places.map(({ rect }) => ({ ...rect, x: 0, width: 1 })));
      bars.title = text().addedLater;
      above.replaceChildren(bars);
      element.replaceChildren(marks, ...buttons);
    });
  },
};

/** Pieces that look like one where they meet. */
function markers(className: string, places: readonly Rect[]) {
  const group = window.document.createElement('div');
  group.className = className;
  group.append(
    ...places.map((place) => {
      const piece = window.document.createElement('i');
      putAt(piece, place);
      return piece;
    }),
  );
  return group;
}
