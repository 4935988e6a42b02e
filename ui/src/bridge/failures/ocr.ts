import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  'Select between one and three OCR languages.': [
    'Choose one to three languages.',
    'Izaberite od jednog do tri jezika.',
  ],
  'Invalid OCR language code: {}': ['This language is not known: {}', 'Ovaj jezik nije poznat: {}'],
  'OCR language data missing: {}': [
    'The data for this language are missing: {}',
    'Nedostaju podaci za ovaj jezik: {}',
  ],
  'Select at least one page.': ['Choose at least one page.', 'Izaberite bar jednu stranu.'],
  'The document was changed while its text was being recognized. Please try again.':
    'Dokument je izmenjen dok se prepoznavao tekst. Pokušajte ponovo.',
  'Could not read this page.': 'Strana ne može da se pročita.',
  'Could not rebuild the page content.': [
    'The recognised text could not be written onto the page.',
    'Prepoznati tekst nije mogao da se upiše na stranu.',
  ],
  ...alike(
    ['The text could not be recognised: {}', 'Tekst nije mogao da se prepozna: {}'],
    'Could not start the OCR engine: {}',
    'Could not run the OCR engine: {}',
    'Could not create the OCR work folder: {}',
    'OCR task failed: {}',
    'Text recognition failed: {}',
  ),

  'Text recognition failed: the page timed out.': [
    'The text could not be recognised: the page took too long.',
    'Tekst nije mogao da se prepozna: strana je trajala predugo.',
  ],
  'Text recognition failed.': ['The text could not be recognised.', 'Tekst nije mogao da se prepozna.'],
  'ORVANPDF_TESSERACT_BIN is set but does not exist: {}':
    'Promenljiva ORVANPDF_TESSERACT_BIN navodi datoteku koja ne postoji: {}',
  'The OCR engine (Tesseract) could not be found. Reinstall OrvanPDF or set ORVANPDF_TESSERACT_BIN.': [
    'The program that recognises text (Tesseract) is missing. Install the package “tesseract-ocr”.',
    'Nedostaje program za prepoznavanje teksta (Tesseract). Instalirajte paket „tesseract-ocr“.',
  ],

  ...alike(
    ['The languages could not be set up: {}', 'Jezici nisu mogli da se pripreme: {}'],
    'Could not create the OCR language folder: {}',
    'Could not read bundled OCR languages: {}',
    'Could not install OCR language data: {}',
    'Could not stamp the OCR language folder: {}',
  ),
  'Could not install the OCR language: {}': [
    'The language could not be added: {}',
    'Jezik nije mogao da se doda: {}',
  ],
  'That file is not a valid OCR language file.': [
    'That file holds no data for a language.',
    'U toj datoteci nema podataka za jezik.',
  ],

  'The corrected text cannot be empty.': 'Ispravljeni tekst ne može da bude prazan.',
  'Could not find the recognized word to correct.': [
    'That word is no longer on the page.',
    'Te reči više nema na strani.',
  ],
  'Could not replace the recognized word.': [
    'The word could not be corrected.',
    'Reč nije mogla da se ispravi.',
  ],

  'Could not read the file: {}': ['The file could not be read: {}', 'Datoteka ne može da se pročita: {}'],
  'Could not write the output: {}': [
    'The result could not be saved: {}',
    'Rezultat nije mogao da se sačuva: {}',
  ],
  'The document has no pages.': 'Dokument nema strana.',
  'Documents of more than 65,536 pages cannot be recognized.':
    'Tekst dokumenata sa više od 65.536 strana ne može da se prepozna.',
} satisfies FailureTexts;
