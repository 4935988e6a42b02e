import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default [
  [
    'Select between one and three OCR languages.',
    'Izaberite od jednog do tri jezika.',
    'Choose one to three languages.',
  ],
  ['Invalid OCR language code: {}', 'Ovaj jezik nije poznat: {}', 'This language is not known: {}'],
  [
    'OCR language data missing: {}',
    'Nedostaju podaci za ovaj jezik: {}',
    'The data for this language are missing: {}',
  ],
  [
    'Downsample DPI must be between 50 and 1200.',
    'Rezolucija mora da bude između 50 i 1200 dpi.',
    'The resolution must be between 50 and 1200 dpi.',
  ],
  ['Select at least one page.', 'Izaberite bar jednu stranu.', 'Choose at least one page.'],
  [
    'The document was changed while its text was being recognized. Please try again.',
    'Dokument je izmenjen dok se prepoznavao tekst. Pokušajte ponovo.',
  ],
  [
    'Could not create the OCR work folder: {}',
    'Nema mesta za rad: {}',
    'There is no room for the work: {}',
  ],
  ['Could not read this page.', 'Strana ne može da se pročita.'],
  [
    'Could not rebuild the page content.',
    'Prepoznati tekst nije mogao da se upiše na stranu.',
    'The recognised text could not be written onto the page.',
  ],
  ...alike(
    'Tekst nije mogao da se prepozna: {}',
    'The text could not be recognised: {}',
    'OCR task failed: {}',
    'Text recognition failed: {}',
  ),

  [
    'Could not start the OCR engine: {}',
    'Program za prepoznavanje teksta nije mogao da se pokrene: {}',
    'The program that recognises text could not be started: {}',
  ],
  [
    'Could not run the OCR engine: {}',
    'Program za prepoznavanje teksta je zakazao: {}',
    'The program that recognises text has failed: {}',
  ],
  [
    'Text recognition failed: the page timed out.',
    'Tekst nije mogao da se prepozna: strana je trajala predugo.',
    'The text could not be recognised: the page took too long.',
  ],
  [
    'Text recognition failed.',
    'Tekst nije mogao da se prepozna.',
    'The text could not be recognised.',
  ],
  [
    'ORVANPDF_TESSERACT_BIN is set but does not exist: {}',
    'Promenljiva ORVANPDF_TESSERACT_BIN navodi datoteku koja ne postoji: {}',
  ],
  [
    'The OCR engine (Tesseract) could not be found. Reinstall OrvanPDF or set ORVANPDF_TESSERACT_BIN.',
    'Nedostaje program za prepoznavanje teksta (Tesseract). Instalirajte paket „tesseract-ocr“.',
    'The program that recognises text (Tesseract) is missing. Install the package “tesseract-ocr”.',
  ],

  [
    'Could not resolve the app data folder: {}',
    'Fascikla za datoteke samog programa ne može da se koristi: {}',
    'The folder for the program’s own files cannot be used: {}',
  ],
  ...alike(
    'Jezici nisu mogli da se pripreme: {}',
    'The languages could not be set up: {}',
    'Could not create the OCR language folder: {}',
    'Could not read bundled OCR languages: {}',
    'Could not install OCR language data: {}',
    'Could not stamp the OCR language folder: {}',
  ),
  [
    'Could not install the OCR language: {}',
    'Jezik nije mogao da se doda: {}',
    'The language could not be added: {}',
  ],
  [
    'That file is not a valid OCR language file.',
    'U toj datoteci nema podataka za jezik.',
    'That file holds no data for a language.',
  ],

  ['No corrections were provided.', 'Ništa nije ispravljeno.', 'Nothing was corrected.'],
  ['The corrected text cannot be empty.', 'Ispravljeni tekst ne može da bude prazan.'],
  [
    'Could not find the recognized word to correct.',
    'Te reči više nema na strani.',
    'That word is no longer on the page.',
  ],
  [
    'Could not replace the recognized word.',
    'Reč nije mogla da se ispravi.',
    'The word could not be corrected.',
  ],

  [
    'Could not read the file: {}',
    'Datoteka ne može da se pročita: {}',
    'The file could not be read: {}',
  ],
  [
    'Could not write the output: {}',
    'Rezultat nije mogao da se sačuva: {}',
    'The result could not be saved: {}',
  ],
  ['The document has no pages.', 'Dokument nema strana.'],
  [
    'Documents of more than 65,536 pages cannot be recognized.',
    'Tekst dokumenata sa više od 65.536 strana ne može da se prepozna.',
  ],
] satisfies FailureTexts;
