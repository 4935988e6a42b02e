import { texts } from '../../language/language';

export const text = texts({
  title: ['Header and footer', 'Zaglavlje i podnožje'],
  header: ['Header', 'Zaglavlje'],
  footer: ['Footer', 'Podnožje'],
  center: ['Centre', 'Sredina'],
  insert: ['Insert', 'Umetni'],
  page: ['Page number', 'Broj strane'],
  pages: ['Page count', 'Ukupno'],
  date: ['Date', 'Datum'],
  covers: (page: number) => [
    `On page ${page} it lies over words of the page: another margin can help.`,
    `Na strani ${page} prekriva reči same strane: druga margina može da pomogne.`,
  ],
  whichPages: [
    'The header and footer is not as you last set it: which pages are meant?',
    'Zaglavlje i podnožje nije kako ste ga poslednji put podesili: na koje strane treba staviti?',
  ],
  size: ['Size, pt', 'Veličina, pt'],
  margin: ['Margin, mm', 'Margina, mm'],
  first: ['Count from', 'Broji od'],
  save: ['Save changes', 'Sačuvaj izmene'],
  applied: ['On the pages', 'Na stranama'],
  nothing: ['Without text', 'Bez teksta'],
  onPages: (pages: string) => [`Pages ${pages}`, `Strane ${pages}`],
  change: (name: string) => [`Change “${name}”`, `Izmeni „${name}“`],
  remove: (name: string) => [`Remove “${name}”`, `Ukloni „${name}“`],
  removeAll: ['Remove all', 'Ukloni sve'],
  another: ['Add another', 'Dodaj još jedno'],
  oldNumbers: [
    'Pages have come, gone or moved: their printed numbers are old.',
    'Strane su dodate, uklonjene ili premeštene: odštampani brojevi su stari.',
  ],
  countAnew: ['Count anew', 'Prebroj ponovo'],
  none: ['No header or footer has been added.', 'Nijedno zaglavlje ni podnožje nije dodato.'],
  add: ['Add', 'Dodaj'],
});
