import type { FailureTexts } from '../failure-text';

export default [
  [
    'The PDF engine (PDFium) could not be loaded. {}',
    'PDF mehanizam (PDFium) nije mogao da se učita, pa dokumenti ne mogu da se otvore. Instalirajte program ponovo.',
  ],
  [
    'The default PDF app could not be set (status {}).',
    'Podrazumevani program za PDF nije mogao da se promeni (status {}).',
  ],
  ['File error: {}', 'Greška pri radu s datotekom: {}'],
  ['PDF task failed: {}', 'Zadatak nije uspeo: {}'],
  ['This address cannot be opened from here.', 'Ova adresa ne može odavde da se otvori.'],
  ['The file has no full path.', 'Putanja datoteke nije potpuna.'],
  ['The window has no service {}.', 'Prozor nema uslugu {}.'],
] satisfies FailureTexts;
