import { effect } from '@preact/signals';
import type { Rect } from '../bridge/boxes';
import type { SignatureBox, SignatureReport } from '../bridge/signatures';
import { type PageLayer, svgElement } from '../viewer/layers';
import { putAt } from '../viewer/places';
import { type SignatureCheck, checkOf } from './checking';
import { findingOf, signerOf } from './judgement';
import { lastBefore, originOf, peopleOf, unawareSigners } from './later';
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
      const places = laterPlaces(check).filter(({ page }) => page === index.value);
      above.replaceChildren(bars(places));
      // What came at different times keeps apart, though it may read as one word.
      const origins = [...new Set(places.map(({ title }) => title))];
      const marks = origins.flatMap((origin) => {
        const own = places.filter(({ title }) => title === origin);
        // Within a marker's frame, what is new in its words has another one.
        const isInner = ({ rect }: Place) => own.some((other) => other.rect !== rect && holds(other.rect, rect));
        const frames = [own.filter((place) => !isInner(place)), own.filter(isInner)];
        return frames.filter((frame) => frame.length > 0).map((frame) => mark(frame, origin));
      });
      element.replaceChildren(...marks, ...buttons);
    });
  },
};

/** A paper can make its check last: until then, what came with later signatures lies in their boxes. */
function laterPlaces({ reports, boxes, failure }: SignatureCheck): readonly Place[] {
  const known = reports.value;
  if (!known) {
    const later = failure.value === undefined ? boxes.value.filter(({ isLater }) => isLater) : [];
    return later.map((box) => ({ ...box, title: text().checking }));
  }
  const unaware = unawareSigners(known);
  return (unaware[0]?.laterPlaces ?? []).map((place) => ({
    ...place,
    title: originOf(place.fieldName, lastBefore(place, unaware), known),
  }));
}

/** What it shows can look like a part of the document that others had signed before. */
function boxTitle(report: SignatureReport, reports: readonly SignatureReport[]) {
  const former = peopleOf(reports.slice(0, reports.indexOf(report))).at(-1);
  const finding = text().findings[findingOf(report)];
  return former ? `${originOf(report.fieldName, former, reports)}. ${finding}` : finding;
}

type Place = Pick<SignatureBox, 'page' | 'rect'> & { title: string };

/** Beside the paper, where no document can show anything. */
function bars(places: readonly Place[]) {
  const group = window.document.createElement('div');
  group.className = 'later-bars';
  group.append(
    ...places.map(({ rect }) => {
      const bar = window.document.createElement('i');
      const beside = places.filter(
        (other) => other.rect.y < rect.y + rect.height && rect.y < other.rect.y + other.rect.height,
      );
      bar.title = [...new Set(beside.map(({ title }) => title))].join('. ');
      putAt(bar, { ...rect, x: 0, width: 1 });
      [bar.style.top, bar.style.height] = side(rect.y, rect.height);
      return bar;
    }),
  );
  return group;
}

function holds(outer: Rect, inner: Rect) {
  const rounding = 1e-6;
  return (
    outer.x <= inner.x + rounding &&
    outer.y <= inner.y + rounding &&
    outer.x + outer.width >= inner.x + inner.width - rounding &&
    outer.y + outer.height >= inner.y + inner.height - rounding
  );
}

let count = 0;

/** As wide or high on the screen as its part of the page, but never so small that it is overlooked. */
const side = (begin: number, size: number) => {
  const length = `max(${size * 100}%, 10px)`;
  return [`calc(${(begin + size / 2) * 100}% - ${length} / 2)`, length] as const;
};

/** A frame around what is new, with a light line and a dark one, so that it is seen on any paper. */
function mark(places: readonly Place[], title: string) {
  const svg = svgElement('svg', { class: 'later-marks page-ground', width: '100%', height: '100%' });
  svg.role = 'img';
  svg.ariaLabel = title;
  const pieces = `later-${++count}`;
  svg.innerHTML = `
    <defs>
      <g id="${pieces}"></g>
      <mask id="${pieces}-around" maskUnits="userSpaceOnUse" x="0" y="0" width="100%" height="100%">
        <use href="#${pieces}" class="around"/>
        <use href="#${pieces}" class="within"/>
      </mask>
    </defs>
    <use href="#${pieces}" class="tint"/>
    <g mask="url(#${pieces}-around)">
      <use href="#${pieces}" class="edge"/>
      <use href="#${pieces}" class="frame"/>
    </g>`;
  svg.querySelector('defs > g')!.append(
    ...places.map(({ rect }) => {
      const piece = svgElement('rect', {});
      [piece.style.x, piece.style.width] = side(rect.x, rect.width);
      [piece.style.y, piece.style.height] = side(rect.y, rect.height);
      return piece;
    }),
  );
  return svg;
}
