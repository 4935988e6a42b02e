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
} satisfies FailureTexts;
