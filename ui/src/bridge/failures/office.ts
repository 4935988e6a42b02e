import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  // Converting
  'The Office conversion engine is not installed.': [
    'The converter for Word, Excel and PowerPoint files is not installed.',
    'Program za pretvaranje Word, Excel i PowerPoint datoteka nije instaliran.',
  ],
  'ORVANPDF_SOFFICE_BIN is set but does not exist: {}':
    'ORVANPDF_SOFFICE_BIN je podešen, ali datoteka ne postoji: {}',
  "This file type can't be converted to PDF.": 'Datoteka ove vrste ne može da se pretvori u PDF.',
  'This file is password-protected. Remove the password in the original app, then try again.': [
    'This file is protected with a password. Remove the password in the program that made it, then try again.',
    'Datoteka je zaštićena lozinkom. Uklonite lozinku u programu u kom je napravljena, pa pokušajte ponovo.',
  ],
  'Could not create the output folder: {}': ['There is no room for the work: {}', 'Nema mesta za rad: {}'],
  'Could not build the engine profile path.': ['There is no room for the work.', 'Nema mesta za rad.'],
  ...alike(
    ['This file could not be made into a PDF: {}', 'Datoteka nije mogla da se pretvori u PDF: {}'],
    'Could not convert this file: {}',
    'Could not start the conversion engine: {}',
    'Could not run the conversion engine: {}',
    'Could not finalize the converted file: {}',
    'Conversion task failed: {}',
  ),
  'The conversion timed out.': [
    'The file took too long, so it was not opened.',
    'Datoteka je trajala predugo, pa nije otvorena.',
  ],
  'The conversion was cancelled.': ['Opening the file was cancelled.', 'Otvaranje datoteke je prekinuto.'],
  'The file name is not valid.': 'Ime datoteke nije ispravno.',

  // The engine
  'Status task failed: {}': [
    'Nobody can tell whether the converter works: {}',
    'Stanje programa za pretvaranje nije moglo da se utvrdi: {}',
  ],
  ...alike(
    [
      'The converter could not be removed: {}',
      'Program za pretvaranje nije mogao da se ukloni: {}',
    ],
    'Remove task failed: {}',
    'Could not remove the engine: {}',
  ),
  'Could not reach the component server: {}': [
    'The server cannot be reached: {}',
    'Server nije dostupan: {}',
  ],
  'No engine build is available for this platform yet.': [
    'There is no converter for this computer yet.',
    'Za ovaj računar još nema programa za pretvaranje.',
  ],
  'An engine install is already in progress.': [
    'It is being installed already.',
    'Instalacija je već u toku.',
  ],
  'The download failed: {}': 'Preuzimanje nije uspelo: {}',
  'The download was cancelled.': 'Preuzimanje je prekinuto.',
  'The downloaded component failed its integrity check. Please try again.': [
    'The download is damaged. Try again.',
    'Preuzeta datoteka je oštećena. Pokušajte ponovo.',
  ],
  ...alike(
    [
      'The converter could not be installed: {}',
      'Program za pretvaranje nije mogao da se instalira: {}',
    ],
    'Manifest task failed: {}',
    'Install task failed: {}',
    'Component manifest is invalid: {}',
    'Could not create the engine folder: {}',
    'Could not download the component: {}',
    'Could not write the download: {}',
    'Could not read the downloaded component: {}',
    'Could not unpack the component: {}',
    'Could not replace the old engine: {}',
    'Could not finalize the engine install: {}',
    'Could not write the engine marker: {}',
  ),
  'The conversion engine failed its health check.': [
    'The converter does not work on this computer, so it was removed again.',
    'Program za pretvaranje ne radi na ovom računaru, pa je ponovo uklonjen.',
  ],
  'The conversion engine failed its health check: {}': [
    'The converter does not work on this computer, so it was removed again: {}',
    'Program za pretvaranje ne radi na ovom računaru, pa je ponovo uklonjen: {}',
  ],
} satisfies FailureTexts;
