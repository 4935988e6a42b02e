import type { FailureTexts } from '../failure-text';

export default [
  [
    'That document is no longer open. Please open the PDF again.',
    'Taj dokument više nije otvoren. Otvorite PDF ponovo.',
  ],
  [
    'This file appears to be damaged or is not a valid PDF.',
    'Datoteka je oštećena ili nije ispravan PDF.',
  ],
  [
    'This document is digitally signed. Editing it would invalidate the existing signature, so changes are blocked. Save an unsigned copy first to edit it.',
    'Dokument je digitalno potpisan. Izmene bi poništile potpis, pa su onemogućene. Da biste ga menjali, prvo sačuvajte nepotpisanu kopiju.',
  ],
  [
    'This document still has redaction marks that have not been applied. The content under them is still in the file, so it cannot be signed, printed or exported yet. Apply the marks, or clear them, first.',
    'Dokument ima oznake za zacrnjivanje koje nisu primenjene. Sadržaj ispod njih je još u datoteci, pa dokument ne može da se potpiše, odštampa ni izveze. Prvo primenite ili uklonite oznake.',
  ],
  [
    'This PDF is password-protected. Provide the password to compress it.',
    'Ovaj PDF je zaštićen lozinkom.',
  ],
  ['The password is incorrect for this PDF.', 'Lozinka za ovaj PDF nije ispravna.'],
  ['The document open was canceled.', 'Otvaranje dokumenta je otkazano.'],
  ['Could not save the document.', 'Dokument nije mogao da se sačuva.'],
  ['Could not snapshot the document.', 'Stanje dokumenta nije moglo da se sačuva za opoziv.'],
  ['Could not read the document.', 'Dokument nije mogao da se pročita.'],
  ['Could not update document metadata.', 'Svojstva dokumenta nisu mogla da se izmene.'],
  [
    'Metadata cannot be edited on an encrypted document.',
    'Svojstva zaštićenog dokumenta ne mogu da se menjaju.',
  ],
  ['That page does not exist.', 'Ta strana ne postoji.'],
  [
    'The file has changed on disk since it was opened.',
    'Datoteka je na disku izmenjena otkako je otvorena.',
  ],
] satisfies FailureTexts;
