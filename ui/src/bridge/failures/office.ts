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
  'Could not convert this file: {}': [
    'This file could not be made into a PDF: {}',
    'Datoteka nije mogla da se pretvori u PDF: {}',
  ],
  'Could not create the output folder: {}': ['There is no room for the work: {}', 'Nema mesta za rad: {}'],
  'Could not build the engine profile path.': ['There is no room for the work.', 'Nema mesta za rad.'],
  'Could not start the conversion engine: {}': [
    'The converter could not be started: {}',
    'Program za pretvaranje nije mogao da se pokrene: {}',
  ],
  'Could not run the conversion engine: {}': [
    'The converter has failed: {}',
    'Program za pretvaranje je zakazao: {}',
  ],
  'The conversion timed out.': [
    'The file took too long, so it was not opened.',
    'Datoteka je trajala predugo, pa nije otvorena.',
  ],
  'The conversion was cancelled.': ['Opening the file was cancelled.', 'Otvaranje datoteke je prekinuto.'],
  'The file name is not valid.': 'Ime datoteke nije ispravno.',
  'Could not finalize the converted file: {}': [
    'The PDF could not be saved: {}',
    'PDF nije mogao da se sačuva: {}',
  ],
  'Conversion task failed: {}': [
    'The file could not be made into a PDF: {}',
    'Datoteka nije mogla da se pretvori u PDF: {}',
  ],

  // The engine
  'Could not resolve the app data folder: {}': [
    'The folder for the program’s own files cannot be used: {}',
    'Fascikla za datoteke samog programa ne može da se koristi: {}',
  ],
  'Status task failed: {}': [
    'Nobody can tell whether the converter works: {}',
    'Stanje programa za pretvaranje nije moglo da se utvrdi: {}',
  ],
  'Manifest task failed: {}': ['The offer could not be read: {}', 'Ponuda nije mogla da se pročita: {}'],
  'Install task failed: {}': ['Installing failed: {}', 'Instalacija nije uspela: {}'],
  'Remove task failed: {}': ['Removing failed: {}', 'Uklanjanje nije uspelo: {}'],
  'Could not remove the engine: {}': [
    'The converter could not be removed: {}',
    'Program za pretvaranje nije mogao da se ukloni: {}',
  ],
  'Could not reach the component server: {}': [
    'The server cannot be reached: {}',
    'Server nije dostupan: {}',
  ],
  'Component manifest is invalid: {}': [
    'The server’s answer cannot be read: {}',
    'Odgovor servera ne može da se pročita: {}',
  ],
  'No engine build is available for this platform yet.': [
    'There is no converter for this computer yet.',
    'Za ovaj računar još nema programa za pretvaranje.',
  ],
  'Could not create the engine folder: {}': [
    'There is no place for the converter: {}',
    'Nema mesta za program za pretvaranje: {}',
  ],
  'An engine install is already in progress.': [
    'It is being installed already.',
    'Instalacija je već u toku.',
  ],
  'Could not download the component: {}': [
    'The download could not begin: {}',
    'Preuzimanje nije moglo da počne: {}',
  ],
  'Could not write the download: {}': [
    'The download could not be saved: {}',
    'Preuzeta datoteka nije mogla da se sačuva: {}',
  ],
  'The download failed: {}': 'Preuzimanje nije uspelo: {}',
  'The download was cancelled.': 'Preuzimanje je prekinuto.',
  'Could not read the downloaded component: {}': [
    'The download cannot be read: {}',
    'Preuzeta datoteka ne može da se pročita: {}',
  ],
  'The downloaded component failed its integrity check. Please try again.': [
    'The download is damaged. Try again.',
    'Preuzeta datoteka je oštećena. Pokušajte ponovo.',
  ],
  'Could not unpack the component: {}': [
    'The download could not be unpacked: {}',
    'Preuzeta datoteka nije mogla da se raspakuje: {}',
  ],
  'Could not replace the old engine: {}': [
    'The old converter could not be replaced: {}',
    'Stari program za pretvaranje nije mogao da se zameni: {}',
  ],
  ...alike(
    ['Installing could not be finished: {}', 'Instalacija nije mogla da se završi: {}'],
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
