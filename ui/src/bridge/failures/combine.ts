import type { FailureTexts } from '../failure-text';

export default [
  [
    'Could not read file: {}',
    'Datoteka nije mogla da se pročita: {}',
    'The file could not be read: {}',
  ],
  [
    'Could not read this image.',
    'Ova slika nije mogla da se pročita.',
    'This picture could not be read.',
  ],
  [
    'Unsupported file type. Add a PDF or image.',
    'Mogu da se dodaju samo PDF datoteke i slike.',
    'Only PDF files and pictures can be added.',
  ],
  [
    'Could not copy a page into the merged PDF.',
    'Jedna strana nije mogla da se prenese.',
    'One of the pages could not be taken over.',
  ],
  [
    'This page has an attachment that is locked with a password.',
    'Ova strana ima prilog zaključan lozinkom.',
  ],
  [
    'Bookmark page index {} is out of range (document has {} pages).',
    'Obeleživač vodi na stranu koja ne postoji.',
    'A bookmark leads to a page that does not exist.',
  ],
  ['Nothing to convert.', 'Nema ničega za pretvaranje.'],
  [
    'Documents of more than 65,536 pages cannot be split or combined.',
    'Dokumenti sa više od 65.536 strana ne mogu da se dele ni spajaju.',
  ],
] satisfies FailureTexts;
