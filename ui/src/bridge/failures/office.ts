import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default [
  // Converting
  [
    'The Office conversion engine is not installed.',
    'Program za pretvaranje Word, Excel i PowerPoint datoteka nije instaliran.',
    'The converter for Word, Excel and PowerPoint files is not installed.',
  ],
  [
    'ORVANPDF_SOFFICE_BIN is set but does not exist: {}',
    'ORVANPDF_SOFFICE_BIN je podešen, ali datoteka ne postoji: {}',
  ],
  ["This file type can't be converted to PDF.", 'Datoteka ove vrste ne može da se pretvori u PDF.'],
  [
    'This file is password-protected. Remove the password in the original app, then try again.',
    'Datoteka je zaštićena lozinkom. Uklonite lozinku u programu u kom je napravljena, pa pokušajte ponovo.',
    'This file is protected with a password. Remove the password in the program that made it, then try again.',
  ],
  [
    'Could not convert this file: {}',
    'Datoteka nije mogla da se pretvori u PDF: {}',
    'This file could not be made into a PDF: {}',
  ],
  [
    'Could not create the output folder: {}',
    'Nema mesta za rad: {}',
    'There is no room for the work: {}',
  ],
  [
    'Could not build the engine profile path.',
    'Nema mesta za rad.',
    'There is no room for the work.',
  ],
  [
    'Could not start the conversion engine: {}',
    'Program za pretvaranje nije mogao da se pokrene: {}',
    'The converter could not be started: {}',
  ],
  [
    'Could not run the conversion engine: {}',
    'Program za pretvaranje je zakazao: {}',
    'The converter has failed: {}',
  ],
  [
    'The conversion timed out.',
    'Datoteka je trajala predugo, pa nije otvorena.',
    'The file took too long, so it was not opened.',
  ],
  [
    'The conversion was cancelled.',
    'Otvaranje datoteke je prekinuto.',
    'Opening the file was cancelled.',
  ],
  ['The file name is not valid.', 'Ime datoteke nije ispravno.'],
  [
    'Could not finalize the converted file: {}',
    'PDF nije mogao da se sačuva: {}',
    'The PDF could not be saved: {}',
  ],
  [
    'Conversion task failed: {}',
    'Datoteka nije mogla da se pretvori u PDF: {}',
    'The file could not be made into a PDF: {}',
  ],

  // The engine
  [
    'Could not resolve the app data folder: {}',
    'Fascikla za datoteke samog programa ne može da se koristi: {}',
    'The folder for the program’s own files cannot be used: {}',
  ],
  [
    'Status task failed: {}',
    'Stanje programa za pretvaranje nije moglo da se utvrdi: {}',
    'Nobody can tell whether the converter works: {}',
  ],
  [
    'Manifest task failed: {}',
    'Ponuda nije mogla da se pročita: {}',
    'The offer could not be read: {}',
  ],
  ['Install task failed: {}', 'Instalacija nije uspela: {}', 'Installing failed: {}'],
  ['Remove task failed: {}', 'Uklanjanje nije uspelo: {}', 'Removing failed: {}'],
  [
    'Could not remove the engine: {}',
    'Program za pretvaranje nije mogao da se ukloni: {}',
    'The converter could not be removed: {}',
  ],
  [
    'Could not reach the component server: {}',
    'Server nije dostupan: {}',
    'The server cannot be reached: {}',
  ],
  [
    'Component manifest is invalid: {}',
    'Odgovor servera ne može da se pročita: {}',
    'The server’s answer cannot be read: {}',
  ],
  [
    'No engine build is available for this platform yet.',
    'Za ovaj računar još nema programa za pretvaranje.',
    'There is no converter for this computer yet.',
  ],
  [
    'Could not create the engine folder: {}',
    'Nema mesta za program za pretvaranje: {}',
    'There is no place for the converter: {}',
  ],
  [
    'An engine install is already in progress.',
    'Instalacija je već u toku.',
    'It is being installed already.',
  ],
  [
    'Could not download the component: {}',
    'Preuzimanje nije moglo da počne: {}',
    'The download could not begin: {}',
  ],
  [
    'Could not write the download: {}',
    'Preuzeta datoteka nije mogla da se sačuva: {}',
    'The download could not be saved: {}',
  ],
  ['The download failed: {}', 'Preuzimanje nije uspelo: {}'],
  ['The download was cancelled.', 'Preuzimanje je prekinuto.'],
  [
    'Could not read the downloaded component: {}',
    'Preuzeta datoteka ne može da se pročita: {}',
    'The download cannot be read: {}',
  ],
  [
    'The downloaded component failed its integrity check. Please try again.',
    'Preuzeta datoteka je oštećena. Pokušajte ponovo.',
    'The download is damaged. Try again.',
  ],
  [
    'Could not unpack the component: {}',
    'Preuzeta datoteka nije mogla da se raspakuje: {}',
    'The download could not be unpacked: {}',
  ],
  [
    'Could not replace the old engine: {}',
    'Stari program za pretvaranje nije mogao da se zameni: {}',
    'The old converter could not be replaced: {}',
  ],
  ...alike(
    'Instalacija nije mogla da se završi: {}',
    'Installing could not be finished: {}',
    'Could not finalize the engine install: {}',
    'Could not write the engine marker: {}',
  ),
  [
    'The conversion engine failed its health check.',
    'Program za pretvaranje ne radi na ovom računaru, pa je ponovo uklonjen.',
    'The converter does not work on this computer, so it was removed again.',
  ],
  [
    'The conversion engine failed its health check: {}',
    'Program za pretvaranje ne radi na ovom računaru, pa je ponovo uklonjen: {}',
    'The converter does not work on this computer, so it was removed again: {}',
  ],
] satisfies FailureTexts;
