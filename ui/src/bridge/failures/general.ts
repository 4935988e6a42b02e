import type { FailureTexts } from '../failure-text';

export default [
  [
    'The PDF engine (PDFium) could not be loaded. {}',
    'Nedostaje deo programa OrvanPDF, pa dokumenti ne mogu da se otvore. Instalirajte program ponovo.',
    'A part of OrvanPDF is missing, so documents cannot be opened. Install the program again.',
  ],
  [
    'The default PDF app could not be set (status {}).',
    'Podrazumevani program za PDF datoteke nije mogao da se promeni.',
    'The default program for PDF files could not be changed.',
  ],
  ['File error: {}', 'Datoteka ne može da se koristi: {}', 'The file cannot be used: {}'],
  [
    'There is not enough memory for this. Close other documents or programs and try again.',
    'Nema dovoljno memorije za ovo. Zatvorite druge dokumente ili programe i pokušajte ponovo.',
  ],
  ['PDF task failed: {}', 'To nije uspelo: {}', 'That did not work: {}'],
  ['This address cannot be opened from here.', 'Ova adresa ne može odavde da se otvori.'],
  ['The file has no full path.', 'Putanja datoteke nije potpuna.'],
  ['The window has no service {}.', 'Prozor to ne može: {}', 'The window cannot do that: {}'],
] satisfies FailureTexts;
