import type { FailureTexts } from '../failure-text';

export default {
  'Failed to render this page.': ['This page could not be shown.', 'Strana nije mogla da se prikaže.'],
  'Could not write image file: {}': [
    'The picture could not be saved: {}',
    'Slika nije mogla da se sačuva: {}',
  ],
  'Could not encode page image: {}': [
    'The picture of the page could not be made: {}',
    'Slika strane nije mogla da se napravi: {}',
  ],
  'DPI must be greater than 0.': [
    'The resolution must be more than 0.',
    'Rezolucija mora da bude veća od 0.',
  ],
  'DPI must not exceed 1200.': [
    'The resolution must be no more than 1200.',
    'Rezolucija ne sme da bude veća od 1200.',
  ],
} satisfies FailureTexts;
