import type { FailureTexts } from '../failure-text';

export default [
  [
    'Could not inspect page text.',
    'Tekst strane nije mogao da se pročita.',
    'The text of the page could not be read.',
  ],
  [
    'Could not read the page rotation.',
    'Strana nije mogla da se pročita.',
    'The page could not be read.',
  ],
] satisfies FailureTexts;
