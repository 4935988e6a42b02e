import type { FailureTexts } from '../failure-text';

export default {
  'Could not read file: {}': ['The file could not be read: {}', 'Datoteka nije mogla da se pročita: {}'],
  'Could not read this image.': ['This picture could not be read.', 'Ova slika nije mogla da se pročita.'],
  'Unsupported file type. Add a PDF or image.': [
    'Only PDF files and pictures can be added.',
    'Mogu da se dodaju samo PDF datoteke i slike.',
  ],
  'This page has an attachment that is locked with a password.': 'Ova strana ima prilog zaključan lozinkom.',
  'Nothing to convert.': 'Nema ničega za pretvaranje.',
  'Documents of more than 65,536 pages cannot be split or combined.':
    'Dokumenti sa više od 65.536 strana ne mogu da se dele ni spajaju.',
} satisfies FailureTexts;
