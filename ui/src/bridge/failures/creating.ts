import type { FailureTexts } from '../failure-text';

export default [
  [
    'Page size must be positive.',
    'Širina i visina strane moraju biti veće od nule.',
    'A page must be wider and higher than nothing.',
  ],
  ['Nothing was scanned.', 'Ništa nije skenirano.'],
  ['Could not read a scanned page.', 'Skenirana strana ne može da se pročita.'],
  [
    'Not a OrvanPDF temporary file.',
    'To nije privremena datoteka programa OrvanPDF.',
    'This is no temporary file of OrvanPDF.',
  ],
  [
    'Unknown capture mode.',
    'Nepoznata vrsta snimka ekrana.',
    'This kind of screenshot is not known.',
  ],
  [
    'Could not access the clipboard.',
    'Ostava sada ne može da se koristi.',
    'The clipboard cannot be used now.',
  ],
  [
    'Could not read the clipboard image.',
    'Kopirana slika ne može da se pročita.',
    'The copied picture cannot be read.',
  ],
  [
    'Could not preview the clipboard image.',
    'Kopirana slika ne može da se prikaže.',
    'The copied picture cannot be shown.',
  ],
  ['No image on the clipboard.', 'U ostavi nema slike.', 'There is no picture on the clipboard.'],
  ['Enter a valid web address.', 'Unesite ispravnu veb-adresu.'],
  [
    'A web capture is already running.',
    'Druga veb-strana se još učitava.',
    'Another web page is still being loaded.',
  ],
  [
    'Could not open the capture window.',
    'Strana ne može da se učita.',
    'The page could not be loaded.',
  ],
  [
    'Could not load the page: {}',
    'Strana nije mogla da se učita: {}',
    'The page could not be loaded: {}',
  ],
  ['The page took too long to load.', 'Strana se predugo učitava.'],
  [
    'Could not print the page.',
    'Strana nije mogla da se pretvori u PDF.',
    'The page could not be made into a PDF.',
  ],
  [
    'This address has no secure connection. To load it without one, begin it with http://.',
    'Ova adresa nema bezbednu vezu. Da biste je učitali bez nje, na početak upišite http://.',
  ],
] satisfies FailureTexts;
