import type { FailureTexts } from '../failure-text';

export default [
  ['Page size must be positive.', 'Širina i visina strane moraju biti veće od nule.'],
  ['Nothing was scanned.', 'Ništa nije skenirano.'],
  ['Could not read a scanned page.', 'Skenirana strana ne može da se pročita.'],
  ['Not a OrvanPDF temporary file.', 'To nije privremena datoteka programa OrvanPDF.'],
] satisfies FailureTexts;
