import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts({
  title: ['Recognise text in files', 'Prepoznaj tekst u datotekama'],
  dialogTitle: ['Recognise text in several files', 'Prepoznavanje teksta u više datoteka'],
  addFiles: ['Add files…', 'Dodaj datoteke…'],
  addFolder: ['Add folder…', 'Dodaj fasciklu…'],
  empty: [
    'Drop scanned PDF files here, or add them with the buttons above.',
    'Prevucite skenirane PDF datoteke ovde ili ih dodajte dugmadima iznad.',
  ],
  noPdf: ['There are no PDF files among them.', 'Među njima nema PDF datoteka.'],
  remove: ['Remove from the list', 'Ukloni sa spiska'],
  count: (count: number) => [
    englishCount(count, 'file'),
    serbianCount(count, 'datoteka', 'datoteke', 'datoteka'),
  ],
  results: ['The results go', 'Rezultati idu'],
  beside: ['Beside the originals', 'Pored originala'],
  besideHint: (name: string) => [`Under a new name: “${name}”`, `Pod novim imenom: „${name}“`],
  over: ['Over the originals', 'Preko originala'],
  overHint: ['The files without text are replaced.', 'Datoteke bez teksta se zamenjuju.'],
  suffix: ['with text', 's tekstom'],
  example: ['contract', 'ugovor'],
  start: ['Recognise text', 'Prepoznaj tekst'],
  close: ['Close', 'Zatvori'],
  waiting: ['Waits', 'Čeka'],
  working: (done: number, total: number) => [
    `${done} of ${englishCount(total, 'page')}`,
    `${done} od ${serbianCount(total, 'strane', 'strane', 'strana')}`,
  ],
  done: (pages: number) => [
    pages === 0 ? 'Nothing to recognise' : `Text recognised on ${englishCount(pages, 'page')}`,
    pages === 0
      ? 'Nema šta da se prepozna'
      : `Tekst prepoznat na ${serbianCount(pages, 'strani', 'strane', 'strana')}`,
  ],
  doubtful: (count: number) => [
    englishCount(count, 'doubtful word'),
    serbianCount(count, 'sumnjiva reč', 'sumnjive reči', 'sumnjivih reči'),
  ],
  cancelled: ['Cancelled', 'Prekinuto'],
});
