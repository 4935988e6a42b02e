import type { FailureTexts } from '../failure-text';

export default {
  'Nothing was scanned.': 'Ništa nije skenirano.',
  'Could not read a scanned page.': 'Skenirana strana ne može da se pročita.',
  'Could not access the clipboard.': [
    'The clipboard cannot be used now.',
    'Ostava sada ne može da se koristi.',
  ],
  'Could not read the clipboard image.': [
    'The copied picture cannot be read.',
    'Kopirana slika ne može da se pročita.',
  ],
  'Could not preview the clipboard image.': [
    'The copied picture cannot be shown.',
    'Kopirana slika ne može da se prikaže.',
  ],
  'No image on the clipboard.': ['There is no picture on the clipboard.', 'U ostavi nema slike.'],
  'Enter a valid web address.': 'Unesite ispravnu veb-adresu.',
  'A web capture is already running.': [
    'Another web page is still being loaded.',
    'Druga veb-strana se još učitava.',
  ],
  'Could not open the capture window.': ['The page could not be loaded.', 'Strana ne može da se učita.'],
  'Could not load the page: {}': ['The page could not be loaded: {}', 'Strana nije mogla da se učita: {}'],
  'The page took too long to load.': 'Strana se predugo učitava.',
  'Could not print the page.': [
    'The page could not be made into a PDF.',
    'Strana nije mogla da se pretvori u PDF.',
  ],
  'This address has no secure connection. To load it without one, begin it with http://.':
    'Ova adresa nema bezbednu vezu. Da biste je učitali bez nje, na početak upišite http://.',
} satisfies FailureTexts;
