import type { FailureTexts } from '../failure-text';

export default [
  // Converting
  [
    'The Office conversion engine is not installed.',
    'Program za pretvaranje kancelarijskih datoteka nije instaliran.',
  ],
  [
    'ORVANPDF_SOFFICE_BIN is set but does not exist: {}',
    'ORVANPDF_SOFFICE_BIN je podešen, ali datoteka ne postoji: {}',
  ],
  [
    "This file type can't be converted to PDF.",
    'Datoteka ove vrste ne može da se pretvori u PDF.',
  ],
  [
    'This file is password-protected. Remove the password in the original app, then try again.',
    'Datoteka je zaštićena lozinkom. Uklonite lozinku u programu u kom je napravljena, pa pokušajte ponovo.',
  ],
  ['Could not convert this file: {}', 'Datoteka nije mogla da se pretvori u PDF: {}'],
  ['Could not create the output folder: {}', 'Privremena fascikla nije mogla da se napravi: {}'],
  [
    'Could not build the engine profile path.',
    'Putanja privremene fascikle nije potpuna.',
  ],
  [
    'Could not start the conversion engine: {}',
    'Program za pretvaranje nije mogao da se pokrene: {}',
  ],
  [
    'Could not run the conversion engine: {}',
    'Program za pretvaranje nije mogao da radi: {}',
  ],
  ['The conversion timed out.', 'Pretvaranje je trajalo predugo i prekinuto je.'],
  ['The conversion was cancelled.', 'Pretvaranje je otkazano.'],
  ['The file name is not valid.', 'Ime datoteke nije ispravno.'],
  [
    'Could not finalize the converted file: {}',
    'Pretvorena datoteka nije mogla da se sačuva: {}',
  ],
  ['Conversion task failed: {}', 'Pretvaranje nije uspelo: {}'],

  // The engine
  [
    'Could not resolve the app data folder: {}',
    'Fascikla sa podacima programa nije dostupna: {}',
  ],
  ['Status task failed: {}', 'Stanje programa za pretvaranje nije moglo da se utvrdi: {}'],
  ['Manifest task failed: {}', 'Ponuda nije mogla da se pročita: {}'],
  ['Install task failed: {}', 'Instalacija nije uspela: {}'],
  ['Remove task failed: {}', 'Uklanjanje nije uspelo: {}'],
  ['Could not remove the engine: {}', 'Program za pretvaranje nije mogao da se ukloni: {}'],
  ['Could not reach the component server: {}', 'Server sa dodacima nije dostupan: {}'],
  ['Component manifest is invalid: {}', 'Podaci sa servera nisu ispravni: {}'],
  [
    'No engine build is available for this platform yet.',
    'Za ovaj računar još nema programa za pretvaranje.',
  ],
  [
    'Could not create the engine folder: {}',
    'Fascikla za program za pretvaranje nije mogla da se napravi: {}',
  ],
  ['An engine install is already in progress.', 'Instalacija je već u toku.'],
  ['Could not download the component: {}', 'Preuzimanje nije moglo da počne: {}'],
  ['Could not write the download: {}', 'Preuzeta datoteka nije mogla da se upiše: {}'],
  ['The download failed: {}', 'Preuzimanje nije uspelo: {}'],
  ['The download was cancelled.', 'Preuzimanje je otkazano.'],
  ['Could not read the downloaded component: {}', 'Preuzeta datoteka ne može da se pročita: {}'],
  [
    'The downloaded component failed its integrity check. Please try again.',
    'Preuzeta datoteka nije ispravna. Pokušajte ponovo.',
  ],
  ['Could not unpack the component: {}', 'Preuzeta datoteka nije mogla da se raspakuje: {}'],
  [
    'Could not replace the old engine: {}',
    'Stari program za pretvaranje nije mogao da se zameni: {}',
  ],
  [
    'Could not finalize the engine install: {}',
    'Instalacija nije mogla da se završi: {}',
  ],
  ['Could not write the engine marker: {}', 'Podatak o instalaciji nije mogao da se upiše: {}'],
  [
    'The conversion engine failed its health check.',
    'Program za pretvaranje je instaliran, ali ne radi, pa je uklonjen.',
  ],
  [
    'The conversion engine failed its health check: {}',
    'Program za pretvaranje je instaliran, ali ne radi, pa je uklonjen: {}',
  ],
] satisfies FailureTexts;
