import type { FailureTexts } from '../failure-text';

export default [
  ['Nothing found.', 'Nije nađeno ništa.'],
  [
    'This document also carries an XFA form. Like Acrobat, OrvanPDF cannot examine XFA data — the /XFA packet is reported as a carrier, and what is inside it was not read.',
    'Dokument sadrži i XFA obrazac. Kao ni Acrobat, OrvanPDF ne može da pregleda XFA podatke: navedeno je samo da postoje, a njihov sadržaj nije pročitan.',
  ],
  [
    'Not checked. Two objects whose boxes overlap are almost never hiding one another — deciding that needs paint order, opacity, blend mode and clipping, and a wrong answer here would delete something you can see. Acrobat ships a preference to skip this category for the same reason.',
    'Nije provereno. Dva objekta koja se preklapaju gotovo nikad ne skrivaju jedan drugi. Za tu odluku treba znati redosled crtanja, providnost, način mešanja i isecanje, a pogrešan odgovor bi obrisao nešto što se vidi. Iz istog razloga i Acrobat može da preskoči ovu vrstu.',
  ],
  [
    'OrvanPDF cannot remove overlapping objects: OrvanPDF does not check for them, because deciding that one object hides another needs paint order, opacity and blend mode, and a wrong answer would delete something you can see.',
    'OrvanPDF ne može da ukloni objekte koji se preklapaju: ne proverava ih, jer za odluku da jedan skriva drugi treba znati redosled crtanja, providnost i način mešanja, a pogrešan odgovor bi obrisao nešto što se vidi.',
  ],
  [
    'OrvanPDF could not read the contents of page {}, so it cannot prove it removed everything hidden there. The document was left unchanged.',
    'Sadržaj strane {} nije mogao da se pročita, pa nije sigurno da bi sve skriveno na njoj bilo uklonjeno. Dokument nije izmenjen.',
  ],
  [
    'OrvanPDF could not remove the hidden layers: {}. The document was left unchanged.',
    'Skriveni slojevi nisu mogli da se uklone: {}. Dokument nije izmenjen.',
  ],
  [
    'Could not save the sanitized document.',
    'Dokument bez skrivenih podataka nije mogao da se sačuva.',
  ],
] satisfies FailureTexts;
