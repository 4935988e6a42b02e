import { englishCount, serbianCount, texts } from '../../language/language';

export const text = texts({
  title: ['Combine', 'Spoji'],
  dialogTitle: ['Combine files into one PDF', 'Spajanje datoteka u jedan PDF'],
  empty: [
    'Add PDF files and pictures, or drop them here. They follow each other in the order of this list.',
    'Dodajte PDF datoteke i slike, ili ih prevucite ovamo. Nižu se redom kojim stoje na ovom spisku.',
  ],
  addFiles: ['Add files…', 'Dodaj datoteke…'],
  addFolder: ['Add folder…', 'Dodaj fasciklu…'],
  adding: ['Adding files…', 'Dodavanje datoteka…'],
  pages: (count: number) => [englishCount(count, 'page'), serbianCount(count, 'strana', 'strane', 'strana')],
  pagesOf: (name: string) => [`Pages of ${name}`, `Strane iz ${name}`],
  wrongPages: [
    'The file has no such pages. Write them like this: 1-3, 5.',
    'Datoteka nema takve strane. Upišite ih ovako: 1-3, 5.',
  ],
  up: ['Move up', 'Pomeri gore'],
  down: ['Move down', 'Pomeri dole'],
  bookmarks: ['Make a bookmark for each file', 'Napravi obeleživač za svaku datoteku'],
  total: (files: number, pages: number) => [
    `${englishCount(files, 'file')}, ${englishCount(pages, 'page')}`,
    `${serbianCount(files, 'datoteka', 'datoteke', 'datoteka')}, ${serbianCount(pages, 'strana', 'strane', 'strana')}`,
  ],
  combine: ['Choose name and combine…', 'Izaberi ime i spoji…'],
  defaultName: ['Combined.pdf', 'Spojeno.pdf'],
  saved: (name: string) => [`“${name}” is saved.`, `„${name}“ je sačuvan.`],
  notAdded: (name: string, reason: string) => [
    `“${name}” was not added. ${reason}`,
    `„${name}“ nije dodat. ${reason}`,
  ],
  nothingInFolder: [
    'This folder has no PDF files or pictures.',
    'U ovoj fascikli nema PDF datoteka ni slika.',
  ],
});
