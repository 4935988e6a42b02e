import type { FailureTexts } from '../failure-text';

export default [
  ['Failed to render this page.', 'Strana nije mogla da se prikaže.'],
  ['Could not read page text.', 'Tekst strane nije mogao da se pročita.'],
  ['Could not write image file: {}', 'Slika nije mogla da se upiše: {}'],
  ['Could not encode page image: {}', 'Slika strane nije mogla da se napravi: {}'],
  ['DPI must be greater than 0.', 'Rezolucija mora da bude veća od 0.'],
  ['DPI must not exceed 1200.', 'Rezolucija ne sme da bude veća od 1200.'],
] satisfies FailureTexts;
