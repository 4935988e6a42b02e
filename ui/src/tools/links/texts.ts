import { texts } from '../../language/language';

export const text = texts({
  question: ['Open this address outside the program?', 'Otvoriti ovu adresu izvan programa?'],
  noProgram: (address: string) => [
    `No program on this computer opens ${address}`,
    `Nijedan program na ovom računaru ne otvara ${address}`,
  ],
  title: ['Links', 'Veze'],
  explanation: [
    'Draw a frame on a page where a web or mail link should be.',
    'Nacrtajte okvir na strani gde treba da stoji veza ka veb-adresi ili e-pošti.',
  ],
  putInMiddle: ['Put a frame on the page', 'Stavi okvir na stranu'],
  place: ['Place of the new link', 'Mesto nove veze'],
  addressHint: [
    'Such as https://example.org or ana@example.org',
    'Na primer https://example.org ili ana@example.org',
  ],
  add: ['Add link', 'Dodaj vezu'],
  loading: ['Reading the links…', 'Veze se učitavaju…'],
  none: ['This document has no web or mail links.', 'Ovaj dokument nema veze ka veb-adresama ni e-pošti.'],
  linkTo: (address: string) => [`Link to ${address}`, `Veza ka ${address}`],
  empty: ['Without address', 'Bez adrese'],
  remove: ['Delete link', 'Obriši vezu'],
  pageIsGone: ['The page for this link no longer exists.', 'Strana za ovu vezu više ne postoji.'],
  linkIsGone: ['That link no longer exists.', 'Ta veza više ne postoji.'],
});
