import type { FailureTexts } from '../failure-text';

export default [
  ['Select between one and three OCR languages.', 'Izaberite od jednog do tri jezika.'],
  ['Invalid OCR language code: {}', 'Neispravna oznaka jezika: {}'],
  ['OCR language data missing: {}', 'Nedostaju podaci za jezik: {}'],
  [
    'Downsample DPI must be between 50 and 1200.',
    'Rezolucija slike mora da bude između 50 i 1200 tačaka po inču.',
  ],
  ['Select at least one page.', 'Izaberite bar jednu stranu.'],
  [
    'The document was changed while its text was being recognized. Please try again.',
    'Dokument je izmenjen dok se prepoznavao tekst. Pokušajte ponovo.',
  ],
  [
    'Could not create the OCR work folder: {}',
    'Fascikla za prepoznavanje teksta nije mogla da se napravi: {}',
  ],
  ['Could not read this page.', 'Strana ne može da se pročita.'],
  ['Could not rebuild the page content.', 'Prepoznati tekst nije mogao da se upiše na stranu.'],
  ['OCR task failed: {}', 'Prepoznavanje teksta nije uspelo: {}'],

  [
    'Could not start the OCR engine: {}',
    'Program za prepoznavanje teksta nije mogao da se pokrene: {}',
  ],
  [
    'Could not run the OCR engine: {}',
    'Program za prepoznavanje teksta nije mogao da radi: {}',
  ],
  [
    'Text recognition failed: the page timed out.',
    'Prepoznavanje teksta nije uspelo: strana je trajala predugo.',
  ],
  ['Text recognition failed: {}', 'Prepoznavanje teksta nije uspelo: {}'],
  ['Text recognition failed.', 'Prepoznavanje teksta nije uspelo.'],
  [
    'ORVANPDF_TESSERACT_BIN is set but does not exist: {}',
    'Promenljiva ORVANPDF_TESSERACT_BIN navodi datoteku koja ne postoji: {}',
  ],
  [
    'The OCR engine (Tesseract) could not be found. Reinstall OrvanPDF or set ORVANPDF_TESSERACT_BIN.',
    'Program za prepoznavanje teksta (Tesseract) nije pronađen. Ponovo instalirajte OrvanPDF ili podesite ORVANPDF_TESSERACT_BIN.',
  ],

  [
    'Could not resolve the app data folder: {}',
    'Fascikla sa podacima programa nije pronađena: {}',
  ],
  [
    'Could not create the OCR language folder: {}',
    'Fascikla za jezike nije mogla da se napravi: {}',
  ],
  [
    'Could not read bundled OCR languages: {}',
    'Jezici koji dolaze uz program ne mogu da se pročitaju: {}',
  ],
  [
    'Could not install OCR language data: {}',
    'Podaci za jezike nisu mogli da se instaliraju: {}',
  ],
  [
    'Could not stamp the OCR language folder: {}',
    'Fascikla za jezike nije mogla da se označi: {}',
  ],
  ['Could not install the OCR language: {}', 'Jezik nije mogao da se doda: {}'],
  [
    'That file is not a valid OCR language file.',
    'Ta datoteka nije ispravna datoteka sa podacima za jezik.',
  ],

  ['No corrections were provided.', 'Nema ispravki.'],
  ['The corrected text cannot be empty.', 'Ispravljeni tekst ne može da bude prazan.'],
  [
    'Could not find the recognized word to correct.',
    'Prepoznata reč koju treba ispraviti nije pronađena.',
  ],
  ['Could not replace the recognized word.', 'Prepoznata reč nije mogla da se zameni.'],

  ['Could not read the file: {}', 'Datoteka ne može da se pročita: {}'],
  ['Could not write the output: {}', 'Rezultat nije mogao da se upiše: {}'],
  ['The document has no pages.', 'Dokument nema strana.'],
  [
    'Documents of more than 65,536 pages cannot be recognized.',
    'Tekst dokumenata sa više od 65.536 strana ne može da se prepozna.',
  ],
] satisfies FailureTexts;
