import type { FailureTexts } from '../failure-text';

export default {
  'Page index {}': ['That page does not exist.', 'Ta strana ne postoji.'],
  'Cannot delete every page.': [
    'A document must keep at least one page.',
    'Dokument mora da zadrži bar jednu stranu.',
  ],
  'Could not delete the page.': 'Strana nije mogla da se obriše.',
  'Could not insert the page.': 'Strana nije mogla da se umetne.',
  'Could not insert a blank page.': 'Prazna strana nije mogla da se umetne.',
  'Could not duplicate page.': ['The page could not be duplicated.', 'Strana nije mogla da se udvostruči.'],
  'Could not reorder pages.': ['The pages could not be moved.', 'Strane nisu mogle da se pomere.'],
  'Could not crop the page.': 'Strana nije mogla da se opseče.',
  'Could not write the extracted PDF: {}': [
    'The extracted pages could not be saved: {}',
    'Izdvojene strane nisu mogle da se sačuvaju: {}',
  ],
  'Could not write split PDF: {}': [
    'A part of the document could not be saved: {}',
    'Deo dokumenta nije mogao da se sačuva: {}',
  ],
  'Could not rotate the page.': 'Strana nije mogla da se rotira.',
  'Could not restore the crop.': [
    'The whole page could not be shown again.',
    'Cela strana nije mogla ponovo da se prikaže.',
  ],
  'Could not capture page.': [
    'The change was not made, because it could not have been undone.',
    'Izmena nije sprovedena, jer ne bi mogla da se opozove.',
  ],
  'Could not copy a page into the {} PDF.': [
    'One of the pages could not be taken over.',
    'Jedna strana nije mogla da se prenese.',
  ],
  'This PDF has no catalog.': ['The document is damaged.', 'Dokument je oštećen.'],
} satisfies FailureTexts;
