import { effect } from '@preact/signals';
import { type PageLayer, putAt } from '../viewer/layers';
import { checkOf } from './checking';
import { findingOf, signerOf } from './judgement';
import { isSigned } from './signed';
import { text } from './texts';
import './signatures.css';

/**
 * Signatures on their pages; a click opens what is known of them. What else came later has a frame,
 * too.
 */
export const signatureBoxes: PageLayer = {
  kind: 'fields',
  show({ document, index, element }) {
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
      // What stands there may look like a part of what the first has signed.
      const places = reports.flatMap((report) => report.laterPlaces);
      const frames = places
        .filter(({ page }) => page === index.value)
        .map(({ rect }) => {
          const frame = window.document.createElement('div');
          frame.className = 'later-place';
          frame.dataset.label = text().addedLater;
          putAt(frame, rect);
          return frame;
        });
      element.replaceChildren(...frames, ...buttons);
    });
  },
};
