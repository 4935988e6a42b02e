import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  'The PDF engine (PDFium) could not be loaded. {}': [
    'A part of OrvanPDF is missing, so documents cannot be opened. Install the program again.',
    'Nedostaje deo programa OrvanPDF, pa dokumenti ne mogu da se otvore. Instalirajte program ponovo.',
  ],
  'The default PDF app could not be set (status {}).': [
    'The default program for PDF files could not be changed.',
    'Podrazumevani program za PDF datoteke nije mogao da se promeni.',
  ],
  ...alike(
    [
      'The folder for the program’s own files cannot be used: {}',
      'Fascikla za datoteke samog programa ne može da se koristi: {}',
    ],
    'Could not resolve the app data folder: {}',
    'Application data directory unavailable: {}',
  ),
  'File error: {}': ['The file cannot be used: {}', 'Datoteka ne može da se koristi: {}'],
  'There is not enough memory for this. Close other documents or programs and try again.':
    'Nema dovoljno memorije za ovo. Zatvorite druge dokumente ili programe i pokušajte ponovo.',
  'PDF task failed: {}': ['That did not work: {}', 'To nije uspelo: {}'],
  'This address cannot be opened from here.': 'Ova adresa ne može odavde da se otvori.',
  'The file has no full path.': 'Putanja datoteke nije potpuna.',
  'The window has no service {}.': ['The window cannot do that: {}', 'Prozor to ne može: {}'],
  // The window asks for nothing of the kind.
  ...alike(
    ['That is not possible.', 'To nije moguće.'],
    'Page size must be positive.',
    'Not a OrvanPDF temporary file.',
    'Unknown capture mode.',
    'DPI must be greater than 0.',
    'DPI must not exceed 1200.',
    'Downsample DPI must be between 50 and 1200.',
    'No corrections were provided.',
    'Order must list every page once.',
    'Invalid page order.',
    'No pages selected.',
    'Nothing selected to replace.',
    'Bookmark page index {}',
    'Page range out of bounds.',
    'EveryN must be at least 1.',
    'Invalid range {}: start must not exceed end.',
    'Range {} is out of bounds (document has {} pages).',
    'A text watermark needs some text.',
    'An image watermark needs image data.',
    'Unknown watermark kind: {}',
    "This field type can't be created.",
    'Only buttons have captions.',
    'Nothing to move.',
    'Invalid tab order.',
    'Poster tile {}',
    'Printable sheet {}',
  ),
} satisfies FailureTexts;
