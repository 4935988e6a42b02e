import type { PageView } from '../../viewer/layers';
import type { Rect } from '../../viewer/places';
import { settings, shownName } from './settings';

/** The words that go into the box, in its own language. */
const labels = {
  en: ['Signed', 'Digitally signed by', 'Date', 'Reason', 'Location', 'Signed with OrvanPDF'],
  'sr-Latn': ['Potpisano', 'Digitalno potpisano', 'Datum', 'Razlog', 'Lokacija', 'Potpisano pomoću OrvanPDF-a'],
  'sr-Cyrl': ['Потписано', 'Дигитално потписано', 'Датум', 'Разлог', 'Локација', 'Потписано помоћу OrvanPDF-а'],
} as const;

function element(className: string, ...children: (Node | string)[]) {
  const made = document.createElement('div');
  made.className = className;
  made.append(...children);
  return made;
}

/** As the signature writes it: "2025.03.01 14:05:09 +0100". */
function timeNow() {
  const now = new Date();
  const minutes = -now.getTimezoneOffset();
  const [hours, rest] = [Math.floor(Math.abs(minutes) / 60), Math.abs(minutes) % 60];
  const zone = [hours, rest].map((part) => String(part).padStart(2, '0')).join('');
  return `${now.toLocaleString('sv').replaceAll('-', '.')} ${minutes < 0 ? '-' : '+'}${zone}`;
}

/** In points. */
function setSize(column: HTMLElement, size: number) {
  column.style.fontSize = `calc(${size} * var(--point))`;
}

/** The largest size in which the words have room; like the signature itself, it does not go below the least. */
function fitWords(column: HTMLElement, largest: number, least: number) {
  let size = Math.max(largest, least);
  setSize(column, size);
  while (size > least && (column.scrollHeight > column.clientHeight || column.scrollWidth > column.clientWidth)) {
    size -= 0.5;
    setSize(column, size);
  }
}

/** Shows in the frame what the signature will show. */
export class BoxPreview {
  readonly element = element('box-preview');
  #title = element('box-title');
  #details = element('box-details');

  constructor(private view: PageView) {
    this.element.append(this.#title, this.#details);
  }

  /** Also reads the settings, so that an effect follows them. */
  fit(area: Rect) {
    const { reason, place, language } = settings.value;
    const [signed, signedBy, date, why, where, closing] = labels[language];
    const name = shownName.value;
    this.#title.textContent = name || signed;
    const lines = [
      element('', signedBy),
      ...(name ? [element('box-name', name)] : []),
      element('', `${date}: ${timeNow()}`),
      ...(reason.trim() ? [element('', `${why}: ${reason}`)] : []),
      ...(place.trim() ? [element('', `${where}: ${place}`)] : []),
      element('box-closing', closing),
    ];
    this.#details.replaceChildren(...lines);
    const height = area.height * this.view.page.peek().height;
    // Not before it stands on the page has it a size.
    requestAnimationFrame(() => {
      fitWords(this.#title, Math.min(height - 10, 34), 6.5);
      fitWords(this.#details, 9, 5);
    });
  }
}
