import type { FailureTexts } from '../failure-text';

export default {
  'Could not inspect page text.': [
    'The text of the page could not be read.',
    'Tekst strane nije mogao da se pročita.',
  ],
  'Could not read the page rotation.': ['The page could not be read.', 'Strana nije mogla da se pročita.'],
} satisfies FailureTexts;
