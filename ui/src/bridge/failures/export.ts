import type { FailureTexts } from '../failure-text';

export default [
  [
    'Failed to render this page.',
    'Strana nije mogla da se prikaže.',
    'This page could not be shown.',
  ],
  [
    'Could not read page text.',
    'Tekst strane nije mogao da se pročita.',
    'The text of the page could not be read.',
  ],
  [
    'Could not write image file: {}',
    'Slika nije mogla da se sačuva: {}',
    'The picture could not be saved: {}',
  ],
  [
    'Could not encode page image: {}',
    'Slika strane nije mogla da se napravi: {}',
    'The picture of the page could not be made: {}',
  ],
  [
    'DPI must be greater than 0.',
    'Rezolucija mora da bude veća od 0.',
    'The resolution must be more than 0.',
  ],
  [
    'DPI must not exceed 1200.',
    'Rezolucija ne sme da bude veća od 1200.',
    'The resolution must be no more than 1200.',
  ],
] satisfies FailureTexts;
