import type { FailureTexts } from '../failure-text';

export default [
  ['Could not inspect page text.', 'Tekst strane nije mogao da se pregleda.'],
  ['Could not read the page rotation.', 'Zakrenutost strane nije mogla da se pročita.'],
] satisfies FailureTexts;
