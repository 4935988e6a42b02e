import type { FailureTexts } from '../failure-text';

export default [
  ['Page index out of range.', 'Strana s tim brojem ne postoji.'],
  ['Page index {} is out of range.', 'Strana s tim brojem ne postoji.'],
  ['Cannot delete every page.', 'Dokument mora da zadrži bar jednu stranu.'],
  ['Could not delete the page.', 'Strana nije mogla da se obriše.'],
  ['Could not insert the page.', 'Strana nije mogla da se umetne.'],
  ['Could not insert a blank page.', 'Prazna strana nije mogla da se umetne.'],
  ['Could not duplicate page.', 'Strana nije mogla da se udvostruči.'],
  ['Could not reorder pages.', 'Redosled strana nije mogao da se promeni.'],
  ['Could not crop the page.', 'Strana nije mogla da se opseče.'],
  ['Could not write the extracted PDF: {}', 'Izdvojeni PDF nije mogao da se upiše: {}'],
  ['Could not write split PDF: {}', 'Deo dokumenta nije mogao da se upiše: {}'],
  ['Could not rotate the page.', 'Strana nije mogla da se rotira.'],
  ['Could not restore the crop.', 'Opsecanje nije moglo da se vrati.'],
  ['Could not capture page.', 'Strana nije mogla da se zapamti za opoziv.'],
  ['Order must list every page once.', 'Redosled mora da sadrži svaku stranu tačno jednom.'],
  ['Invalid page order.', 'Redosled strana nije ispravan.'],
  ['No pages selected.', 'Nijedna strana nije izabrana.'],
  ['Nothing selected to replace.', 'Nisu izabrane strane koje treba zameniti.'],
  ['Page range out of bounds.', 'Opseg strana izlazi iz dokumenta.'],
  ['EveryN must be at least 1.', 'Svaki deo mora da ima bar jednu stranu.'],
  [
    'Invalid range {}: start must not exceed end.',
    'Opseg {} nije ispravan: početak ne sme da bude iza kraja.',
  ],
  [
    'Range {} is out of bounds (document has {} pages).',
    'Opseg {} izlazi iz dokumenta (broj strana: {}).',
  ],
  ['Page index {} is out of bounds (document has {} pages).', 'Strana s tim brojem ne postoji.'],
  [
    'Could not copy a page into the extracted PDF.',
    'Jedna strana nije mogla da se prenese u izdvojeni PDF.',
  ],
  [
    'Could not copy a page into the split PDF.',
    'Jedna strana nije mogla da se prenese u deo dokumenta.',
  ],
  ['This PDF has no catalog.', 'Ovom PDF-u nedostaje osnovna struktura.'],
] satisfies FailureTexts;
