import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default [
  ['Page index out of range.', 'Ta strana ne postoji.', 'That page does not exist.'],
  ['Page index {} is out of range.', 'Ta strana ne postoji.', 'That page does not exist.'],
  [
    'Cannot delete every page.',
    'Dokument mora da zadrži bar jednu stranu.',
    'A document must keep at least one page.',
  ],
  ['Could not delete the page.', 'Strana nije mogla da se obriše.'],
  ['Could not insert the page.', 'Strana nije mogla da se umetne.'],
  ['Could not insert a blank page.', 'Prazna strana nije mogla da se umetne.'],
  [
    'Could not duplicate page.',
    'Strana nije mogla da se udvostruči.',
    'The page could not be duplicated.',
  ],
  ['Could not reorder pages.', 'Strane nisu mogle da se pomere.', 'The pages could not be moved.'],
  ['Could not crop the page.', 'Strana nije mogla da se opseče.'],
  [
    'Could not write the extracted PDF: {}',
    'Izdvojene strane nisu mogle da se sačuvaju: {}',
    'The extracted pages could not be saved: {}',
  ],
  [
    'Could not write split PDF: {}',
    'Deo dokumenta nije mogao da se sačuva: {}',
    'A part of the document could not be saved: {}',
  ],
  ['Could not rotate the page.', 'Strana nije mogla da se rotira.'],
  [
    'Could not restore the crop.',
    'Cela strana nije mogla ponovo da se prikaže.',
    'The whole page could not be shown again.',
  ],
  [
    'Could not capture page.',
    'Izmena nije sprovedena, jer ne bi mogla da se opozove.',
    'The change was not made, because it could not have been undone.',
  ],
  [
    'Order must list every page once.',
    'Strane nisu mogle da se pomere.',
    'The pages could not be moved.',
  ],
  ['Invalid page order.', 'Strane nisu mogle da se pomere.', 'The pages could not be moved.'],
  ['No pages selected.', 'Nijedna strana nije izabrana.'],
  [
    'Nothing selected to replace.',
    'Izaberite strane koje treba zameniti.',
    'Choose the pages to be replaced.',
  ],
  ['Page range out of bounds.', 'Dokument nema takve strane.', 'The document has no such pages.'],
  [
    'EveryN must be at least 1.',
    'Svaka datoteka mora da ima bar jednu stranu.',
    'Each file needs at least one page.',
  ],
  [
    'Invalid range {}: start must not exceed end.',
    '{} nije opseg: prva strana je iza poslednje.',
    '{} is no range: the first page comes after the last one.',
  ],
  [
    'Range {} is out of bounds (document has {} pages).',
    'Dokument nema strane {}: završava se stranom {}.',
    'The document has no pages {}: it ends with page {}.',
  ],
  [
    'Page index {} is out of bounds (document has {} pages).',
    'Ta strana ne postoji.',
    'That page does not exist.',
  ],
  ...alike(
    'Jedna strana nije mogla da se prenese.',
    'One of the pages could not be taken over.',
    'Could not copy a page into the extracted PDF.',
    'Could not copy a page into the split PDF.',
  ),
  ['This PDF has no catalog.', 'Dokument je oštećen.', 'The document is damaged.'],
] satisfies FailureTexts;
