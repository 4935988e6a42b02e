import type { FailureTexts } from '../failure-text';

export default [
  ['Page size must be positive.', 'Širina i visina strane moraju biti veće od nule.'],
  ['Nothing was scanned.', 'Ništa nije skenirano.'],
  ['Could not read a scanned page.', 'Skenirana strana ne može da se pročita.'],
  ['Not a OrvanPDF temporary file.', 'To nije privremena datoteka programa OrvanPDF.'],
  ['Could not access the clipboard.', 'Ostava nije dostupna.'],
  ['Could not read the clipboard image.', 'Slika iz ostave ne može da se pročita.'],
  ['Could not preview the clipboard image.', 'Slika iz ostave ne može da se prikaže.'],
  ['No image on the clipboard.', 'U ostavi nema slike.'],
] satisfies FailureTexts;
