import type { FailureTexts } from '../failure-text';

export default {
  'That document is no longer open. Please open the PDF again.':
    'Taj dokument više nije otvoren. Otvorite PDF ponovo.',
  'This file appears to be damaged or is not a valid PDF.': 'Datoteka je oštećena ili nije ispravan PDF.',
  'This PDF opens only with the certificate of a person it was made for.':
    'Ovaj PDF može da se otvori samo pomoću sertifikata osobe za koju je napravljen.',
  'This document is digitally signed. Editing it would invalidate the existing signature, so changes are blocked. Save an unsigned copy first to edit it.':
    [
      'This document is signed, and a change would break its signatures. To change it, save an unsigned copy first.',
      'Dokument je potpisan, a izmena bi pokvarila potpise. Da biste ga menjali, prvo sačuvajte nepotpisanu kopiju.',
    ],
  'This document still has redaction marks that have not been applied. The content under them is still in the file, so it cannot be signed, printed or exported yet. Apply the marks, or clear them, first.':
    [
      'Places in this document are marked to be blacked out, but can still be read in the file. Black them out or delete the marks first: “Review” above the document leads to them.',
      'Mesta u ovom dokumentu su označena za zacrnjivanje, a još mogu da se pročitaju iz datoteke. Prvo ih zacrnite ili obrišite oznake: do njih vodi „Pregledaj“ iznad dokumenta.',
    ],
  'This PDF is password-protected. Provide the password to compress it.': [
    'This PDF is protected with a password.',
    'Ovaj PDF je zaštićen lozinkom.',
  ],
  'The password is incorrect for this PDF.': ['The password is wrong.', 'Lozinka nije tačna.'],
  'The document open was canceled.': [
    'Opening the document was cancelled.',
    'Otvaranje dokumenta je prekinuto.',
  ],
  'Something on a page of this document takes too much time or memory, so nothing was changed. Delete the page that cannot be shown, and try again.':
    'Nešto na jednoj strani ovog dokumenta traži previše vremena ili memorije, pa ništa nije izmenjeno. Obrišite stranu koja ne može da se prikaže i pokušajte ponovo.',
  'This document takes too much time or memory to be made smaller.':
    'Smanjivanje ovog dokumenta traži previše vremena ili memorije.',
  'This document takes too much time or memory to be signed.':
    'Potpisivanje ovog dokumenta traži previše vremena ili memorije.',
  'Could not save the document.': ['The document could not be saved.', 'Dokument nije mogao da se sačuva.'],
  'Could not snapshot the document.': [
    'The change was not made, because it could not have been undone.',
    'Izmena nije sprovedena, jer ne bi mogla da se opozove.',
  ],
  'Could not read the document.': ['The document could not be read.', 'Dokument nije mogao da se pročita.'],
  'Could not update document metadata.': [
    'The properties could not be changed.',
    'Svojstva dokumenta nisu mogla da se izmene.',
  ],
  'Metadata cannot be edited on an encrypted document.': [
    'The properties of a protected document cannot be changed.',
    'Svojstva zaštićenog dokumenta ne mogu da se menjaju.',
  ],
  'That page does not exist.': 'Ta strana ne postoji.',
  'The file has changed on disk since it was opened.': 'Datoteka je na disku izmenjena otkako je otvorena.',
} satisfies FailureTexts;
