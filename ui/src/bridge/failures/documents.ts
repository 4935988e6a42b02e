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
    'This PDF opens only with the certificate of a person it was made for.',
    'Ovaj PDF može da se otvori samo pomoću sertifikata osobe za koju je napravljen.',
  ],
  [
    'This document is digitally signed. Editing it would invalidate the existing signature, so changes are blocked. Save an unsigned copy first to edit it.',
    'Dokument je potpisan, a izmena bi pokvarila potpise. Da biste ga menjali, prvo sačuvajte nepotpisanu kopiju.',
    'This document is signed, and a change would break its signatures. To change it, save an unsigned copy first.',
  ],
  [
    'This document still has redaction marks that have not been applied. The content under them is still in the file, so it cannot be signed, printed or exported yet. Apply the marks, or clear them, first.',
    'Mesta u ovom dokumentu su označena za zacrnjivanje, a još mogu da se pročitaju iz datoteke. Prvo ih zacrnite ili obrišite oznake: do njih vodi „Pregledaj“ iznad dokumenta.',
    'Places in this document are marked to be blacked out, but can still be read in the file. Black them out or delete the marks first: “Review” above the document leads to them.',
  ],
  [
    'This PDF is password-protected. Provide the password to compress it.',
    'Ovaj PDF je zaštićen lozinkom.',
    'This PDF is protected with a password.',
  ],
  ['The password is incorrect for this PDF.', 'Lozinka nije tačna.', 'The password is wrong.'],
  [
    'The document open was canceled.',
    'Otvaranje dokumenta je prekinuto.',
    'Opening the document was cancelled.',
  ],
  [
    'Something on a page of this document takes too much time or memory, so nothing was changed. Delete the page that cannot be shown, and try again.',
    'Nešto na jednoj strani ovog dokumenta traži previše vremena ili memorije, pa ništa nije izmenjeno. Obrišite stranu koja ne može da se prikaže i pokušajte ponovo.',
  ],
  [
    'This document takes too much time or memory to be made smaller.',
    'Smanjivanje ovog dokumenta traži previše vremena ili memorije.',
  ],
  [
    'This document takes too much time or memory to be signed.',
    'Potpisivanje ovog dokumenta traži previše vremena ili memorije.',
  ],
  [
    'Could not save the document.',
    'Dokument nije mogao da se sačuva.',
    'The document could not be saved.',
  ],
  [
    'Could not snapshot the document.',
    'Izmena nije sprovedena, jer ne bi mogla da se opozove.',
    'The change was not made, because it could not have been undone.',
  ],
  [
    'Could not read the document.',
    'Dokument nije mogao da se pročita.',
    'The document could not be read.',
  ],
  [
    'Could not update document metadata.',
    'Svojstva dokumenta nisu mogla da se izmene.',
    'The properties could not be changed.',
  ],
  [
    'Metadata cannot be edited on an encrypted document.',
    'Svojstva zaštićenog dokumenta ne mogu da se menjaju.',
    'The properties of a protected document cannot be changed.',
  ],
  ['That page does not exist.', 'Ta strana ne postoji.'],
  [
    'The file has changed on disk since it was opened.',
    'Datoteka je na disku izmenjena otkako je otvorena.',
  ],
] satisfies FailureTexts;
