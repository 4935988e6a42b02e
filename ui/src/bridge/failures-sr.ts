/** Messages of the commands and their Serbian form; "{}" stands for a value. */
export const serbianFailures: [english: string, serbian: string][] = [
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
  [
    'The PDF engine (PDFium) could not be loaded. {}',
    'PDF mehanizam (PDFium) nije mogao da se učita, pa dokumenti ne mogu da se otvore. Instalirajte program ponovo.',
  ],
  [
    'The default PDF app could not be set (status {}).',
    'Podrazumevani program za PDF nije mogao da se promeni (status {}).',
  ],
  ['This function is not built yet.', 'Ova funkcija još nije napravljena.'],
  ['File error: {}', 'Greška pri radu s datotekom: {}'],
  ['PDF task failed: {}', 'Zadatak nije uspeo: {}'],
  [
    'The server for updates cannot be reached: {}',
    'Server sa novim verzijama nije dostupan: {}',
  ],
  ['The server for updates answered: {}', 'Server sa novim verzijama je odgovorio: {}'],
  [
    'The information about updates cannot be read.',
    'Podaci o novim verzijama ne mogu da se pročitaju.',
  ],
  [
    'The update is not signed by the makers of OrvanPDF. Nothing was installed.',
    'Novu verziju nisu potpisali autori programa OrvanPDF. Ništa nije instalirano.',
  ],
  [
    "The update is ready in {}, but the system's installer could not be started: {}",
    'Nova verzija je spremna u {}, ali instalacija nije mogla da se pokrene: {}',
  ],
  // What the system says after the colon.
  ['No such file or directory', 'datoteka ili fascikla ne postoji'],
  ['Permission denied', 'nemate dozvolu'],
  ['No space left on device', 'na disku nema više mesta'],
  ['Read-only file system', 'na ovaj disk ne može da se piše'],
  ['Is a directory', 'to je fascikla'],
  ['Could not save the document.', 'Dokument nije mogao da se sačuva.'],
  ['Could not snapshot the document.', 'Stanje dokumenta nije moglo da se sačuva za opoziv.'],
  ['Could not read the document.', 'Dokument nije mogao da se pročita.'],
  ['Could not update document metadata.', 'Svojstva dokumenta nisu mogla da se izmene.'],
  [
    'Metadata cannot be edited on an encrypted document.',
    'Svojstva zaštićenog dokumenta ne mogu da se menjaju.',
  ],
  ['That page does not exist.', 'Ta strana ne postoji.'],
  ['Failed to render this page.', 'Strana nije mogla da se prikaže.'],
  ['Could not read page text.', 'Tekst strane nije mogao da se pročita.'],
  ['Could not write image file: {}', 'Slika nije mogla da se upiše: {}'],
  ['Page index out of range.', 'Strana s tim brojem ne postoji.'],
  ['Page index {} is out of range.', 'Strana s tim brojem ne postoji.'],
  ['Cannot delete every page.', 'Dokument mora da zadrži bar jednu stranu.'],
  ['Could not delete the page.', 'Strana nije mogla da se obriše.'],
  ['Could not insert the page.', 'Strana nije mogla da se umetne.'],
  ['Could not insert a blank page.', 'Prazna strana nije mogla da se umetne.'],
  ['Could not duplicate page.', 'Strana nije mogla da se udvostruči.'],
  ['Could not reorder pages.', 'Redosled strana nije mogao da se promeni.'],
  ['Could not crop the page.', 'Strana nije mogla da se opseče.'],
  ['Could not read file: {}', 'Datoteka nije mogla da se pročita: {}'],
  ['Could not read this image.', 'Slika nije mogla da se pročita.'],
  [
    'Unsupported file type. Add a PDF or image.',
    'Ova vrsta datoteke nije podržana. Dodajte PDF ili sliku.',
  ],
  ['Could not write the extracted PDF: {}', 'Izdvojeni PDF nije mogao da se upiše: {}'],
  ['Could not write split PDF: {}', 'Deo dokumenta nije mogao da se upiše: {}'],
  [
    'Enter a password to protect this document.',
    'Unesite lozinku kojom će dokument biti zaštićen.',
  ],
  [
    'The owner password is needed to unlock this PDF.',
    'Za otključavanje ovog PDF-a potrebna je vlasnička lozinka.',
  ],
];
