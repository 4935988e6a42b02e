import type { FailureTexts } from '../failure-text';

export default [
  ['Could not read file: {}', 'Datoteka nije mogla da se pročita: {}'],
  ['Could not read this image.', 'Slika nije mogla da se pročita.'],
  [
    'Unsupported file type. Add a PDF or image.',
    'Ova vrsta datoteke nije podržana. Dodajte PDF ili sliku.',
  ],
  [
    'Could not copy a page into the merged PDF.',
    'Jedna strana nije mogla da se prenese u spojeni PDF.',
  ],
  [
    'This page has an attachment that is locked with a password.',
    'Ova strana ima prilog zaključan lozinkom.',
  ],
  [
    'Bookmark page index {} is out of range (document has {} pages).',
    'Obeleživač vodi na stranu koja ne postoji.',
  ],
  ['Nothing to convert.', 'Nema ničega za pretvaranje.'],
  [
    'Documents of more than 65,536 pages cannot be split or combined.',
    'Dokumenti sa više od 65.536 strana ne mogu da se dele ni spajaju.',
  ],
] satisfies FailureTexts;
