import type { PageView } from '../../viewer/layers';
import type { Rect } from '../../viewer/places';
import { boxLanguage, settings, shownName } from './settings';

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

/** The signature breaks lines between words only; pages do it behind hyphens, too. */
function words(text: string) {
  return text.split(/\s+/).flatMap((word) => {
    const whole = document.createElement('span');
    whole.textContent = word;
    return [whole, ' '];
  });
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
  // In steps; each try lays out the words anew, and that happens with every key that is pressed.
  const step = 0.5;
  let fitting = 0;
  let tooLarge = Math.max(0, Math.floor((largest - least) / step)) + 1;
  while (tooLarge - fitting > 1) {
    const middle = (fitting + tooLarge) >> 1;
    setSize(column, least + middle * step);
    const hasRoom =
      column.scrollHeight <= column.clientHeight && column.scrollWidth <= column.clientWidth;
    if (hasRoom) fitting = middle;
    else tooLarge = middle;
  }
  setSize(column, least + fitting * step);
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
    const { reason, place } = settings.value;
    const [signed, signedBy, date, why, where, closing] = labels[boxLanguage.value];
    const name = shownName.value;
    this.#title.replaceChildren(...words(name || signed));
    const lines = [
      element('', ...words(signedBy)),
      ...(name ? [element('box-name', ...words(name))] : []),
      element('', ...words(`${date}: ${timeNow()}`)),
      ...(reason.trim() ? [element('', ...words(`${why}: ${reason}`))] : []),
      ...(place.trim() ? [element('', ...words(`${where}: ${place}`))] : []),
      element('box-closing', ...words(closing)),
    ];
    this.#details.replaceChildren(...lines);
    const height = area.height * this.view.page.peek().height;
    const margin = Math.min(Math.max(0.12 * height, 4), 9);
    this.element.style.setProperty('--margin', `calc(${margin} * var(--point))`);
    // Not before it stands on the page has it a size.
    requestAnimationFrame(() => {
      fitWords(this.#title, Math.min(height - 2 * margin, 34), 6.5);
      fitWords(this.#details, 9, 5);
    });
  }
}
