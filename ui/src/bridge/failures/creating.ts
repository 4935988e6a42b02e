import type { FailureTexts } from '../failure-text';

export default [
  ['Page size must be positive.', 'Širina i visina strane moraju biti veće od nule.'],
  ['Nothing was scanned.', 'Ništa nije skenirano.'],
  ['Could not read a scanned page.', 'Skenirana strana ne može da se pročita.'],
  ['Not a OrvanPDF temporary file.', 'To nije privremena datoteka programa OrvanPDF.'],
  ['Unknown capture mode.', 'Nepoznata vrsta snimka ekrana.'],
  ['Could not access the clipboard.', 'Ostava nije dostupna.'],
  ['Could not read the clipboard image.', 'Slika iz ostave ne može da se pročita.'],
  ['Could not preview the clipboard image.', 'Slika iz ostave ne može da se prikaže.'],
  ['No image on the clipboard.', 'U ostavi nema slike.'],
  ['Enter a valid web address.', 'Unesite ispravnu veb-adresu.'],
  ['A web capture is already running.', 'Druga veb-strana se još snima.'],
  ['Could not open the capture window.', 'Strana ne može da se učita.'],
  ['Could not load the page: {}', 'Strana nije učitana: {}'],
  ['The page took too long to load.', 'Strana se predugo učitava.'],
  ['Could not print the page.', 'Strana nije mogla da se pretvori u PDF.'],
] satisfies FailureTexts;
