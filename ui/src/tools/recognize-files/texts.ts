import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts(
  {
    title: 'Recognise text in files',
    dialogTitle: 'Recognise text in several files',
    addFiles: 'Add files…',
    addFolder: 'Add folder…',
    empty: 'Drop scanned PDF files here, or add them with the buttons above.',
    noPdf: 'There are no PDF files in this folder.',
    remove: 'Remove from the list',
    count: (count: number) => englishCount(count, 'file'),
    results: 'The results go',
    beside: 'Beside the originals',
    besideHint: (name: string) => `Under a new name: “${name}”`,
    over: 'Over the originals',
    overHint: 'The files without text are replaced.',
    suffix: 'with text',
    example: 'contract',
    start: 'Recognise text',
    close: 'Close',
    waiting: 'Waits',
    working: (done: number, total: number) => `${done} of ${englishCount(total, 'page')}`,
    done: (pages: number) =>
      pages === 0 ? 'Nothing to recognise' : `Text recognised on ${englishCount(pages, 'page')}`,
    cancelled: 'Cancelled',
  },
  {
    title: 'Prepoznaj tekst u datotekama',
    dialogTitle: 'Prepoznavanje teksta u više datoteka',
    addFiles: 'Dodaj datoteke…',
    addFolder: 'Dodaj fasciklu…',
    empty: 'Prevucite skenirane PDF datoteke ovde ili ih dodajte dugmadima iznad.',
    noPdf: 'U ovoj fascikli nema PDF datoteka.',
    remove: 'Ukloni sa spiska',
    count: (count: number) => serbianCount(count, 'datoteka', 'datoteke', 'datoteka'),
    results: 'Rezultati idu',
    beside: 'Pored originala',
    besideHint: (name: string) => `Pod novim imenom: „${name}“`,
    over: 'Preko originala',
    overHint: 'Datoteke bez teksta se zamenjuju.',
    suffix: 's tekstom',
    example: 'ugovor',
    start: 'Prepoznaj tekst',
    close: 'Zatvori',
    waiting: 'Čeka',
    working: (done: number, total: number) =>
      `${done} od ${serbianCount(total, 'strane', 'strane', 'strana')}`,
    done: (pages: number) =>
      pages === 0
        ? 'Nema šta da se prepozna'
        : `Tekst prepoznat na ${serbianCount(pages, 'strani', 'strane', 'strana')}`,
    cancelled: 'Prekinuto',
  },
);
