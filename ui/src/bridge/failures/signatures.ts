import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  ...alike(
    ['The signatures could not be checked: {}', 'Potpisi nisu mogli da se provere: {}'],
    'Could not inspect signatures: {}',
    'Could not verify signatures: {}',
    'Could not verify signature: {}',
    'Signed output cannot be inspected: {}',
    'Signed output verification failed: {}',
  ),

  // Before signing
  'A protected document cannot be signed. Save a copy without a password first.':
    'Zaštićen dokument ne može da se potpiše. Prvo sačuvajte kopiju bez lozinke.',
  'A part of this document lies where no signature covers it, so that anybody could change it after you signed. Print it into a new PDF, and sign that one.':
    'Deo ovog dokumenta nalazi se tamo gde ga nijedan potpis ne obuhvata, pa bi svako mogao da ga izmeni posle vašeg potpisa. Odštampajte ga u novi PDF, pa potpišite taj.',
  'Other programs would show something else in this document than you see here. Print it into a new PDF, and sign that one.':
    'Drugi programi bi u ovom dokumentu prikazali nešto drugo nego što vi ovde vidite. Odštampajte ga u novi PDF, pa potpišite taj.',
  'This file is damaged, and mending it would break the signatures in it. Ask for another copy of it, and sign that one.':
    'Fajl je oštećen, a popravka bi pokvarila potpise u njemu. Tražite drugi primerak, pa potpišite taj.',
  'This document is certified against all changes, so it takes no further signature.':
    'Dokument je overen tako da se više ne menja, pa ne prima nove potpise.',
  'The last signer closed this document, so it takes no further signature.':
    'Poslednji potpisnik je zaključao dokument, pa on ne prima nove potpise.',
  'The selected signing certificate is malformed.': [
    'The chosen certificate is damaged.',
    'Izabrani sertifikat je oštećen.',
  ],
  'A PIN is required to sign with this smart card.': [
    'Signing with this card needs its PIN.',
    'Za potpisivanje ovom karticom potreban je PIN.',
  ],
  'The selected signing profile and APR lock mode are incompatible.': [
    'Only for APR can you close the document as the last signer.',
    'Samo za APR možete da zaključate dokument kao poslednji potpisnik.',
  ],
  'Run the selected portal preflight again before signing.': [
    'Check again what the portal asks for, then sign.',
    'Ponovo proverite šta portal traži, pa potpišite.',
  ],
  'The portal preflight has no strict revocation evidence. Run it again.': [
    'Nothing proves yet that the certificate was not revoked. Check again what the portal asks for.',
    'Još nema dokaza da sertifikat nije opozvan. Ponovo proverite šta portal traži.',
  ],
  'The signing preflight is no longer valid: {}. Run it again.': [
    'Something has changed since the check. Check again what the portal asks for.',
    'Nešto se promenilo posle provere. Ponovo proverite šta portal traži.',
  ],

  'The certificate of {}, on which the signature would rest, has been revoked. Nothing was signed.': [
    'The certificate “{}”, on which the signature would rest, has been revoked. Nothing was signed.',
    'Sertifikat „{}“, na koji bi se potpis oslanjao, opozvan je. Ništa nije potpisano.',
  ],
  'The certificate has been revoked or suspended, so its signature would not be valid. Nothing was signed.':
    'Sertifikat je opozvan ili suspendovan, pa njegov potpis ne bi važio. Ništa nije potpisano.',

  // The box
  'There the signature would lie on what others have signed or too close to it. Choose an empty place.':
    'Potpis bi tu ležao na onome što su drugi potpisali ili preblizu tome. Izaberite prazno mesto.',
  'CEOP signatures must be placed on the first page.': 'Potpis za CEOP mora da bude na prvoj strani.',
  'The signature page is out of range.': [
    'The page for the signature does not exist.',
    'Strana za potpis ne postoji.',
  ],
  'Invalid signature placement: {}': [
    'The signature cannot stand there: {}',
    'Potpis ne može da stoji na tom mestu: {}',
  ],
  'The normalized signature rectangle is invalid.': [
    'The signature box does not lie on the page.',
    'Okvir potpisa nije na strani.',
  ],
  'The signature rectangle is outside the effective page box.': [
    'The signature box lies outside of the visible page.',
    'Okvir potpisa je izvan vidljivog dela strane.',
  ],
  'Invalid signature page geometry: {}': [
    'The place of the signature cannot be told: {}',
    'Mesto potpisa ne može da se odredi: {}',
  ],
  'The PDF has no pages.': 'PDF nema strana.',
  ...alike(
    [
      'The pages of this PDF are damaged, so no signature can be placed on them.',
      'Strane ovog PDF-a su oštećene, pa potpis ne može da se postavi.',
    ],
    'The page tree has no MediaBox.',
    'The PDF CropBox does not intersect its MediaBox.',
    'The PDF catalog has no valid root Pages reference.',
    'An inherited PDF page{}',
    'A PDF page{}',
    'The PDF page {}',
  ),

  // While signing and after it
  'Signing failed: {}': 'Potpisivanje nije uspelo: {}',
  'No font on this computer has all letters of “{}”. Install one that has them, or sign without a visible box.':
    'Nijedan font na ovom računaru nema sva slova teksta „{}“. Instalirajte font koji ih ima ili potpišite bez vidljivog polja.',
  'The file was written anew while the document was being signed, so it was left as it is. Sign again.':
    'Datoteka je ponovo upisana dok je dokument potpisivan, pa je ostavljena kakva jeste. Potpišite ponovo.',
  'Portal LTV embedding failed: {}': [
    'What the portal asks for could not be added to the signature. Nothing was saved.',
    'Podaci koje portal traži nisu mogli da se dodaju potpisu. Ništa nije sačuvano.',
  ],
  'The signed output contains a malformed historical signature field.': [
    'An earlier signature is damaged, so no further one can be added.',
    'Jedan raniji potpis je oštećen, pa novi ne može da se doda.',
  ],
  'The historical signature failed cryptographic or revision validation. Other programs could take yours for a change of what was signed before. Print the document into a new PDF, and sign that one.': [
    'Other programs could take your signature for a change of what was signed before. Print the document into a new PDF, and sign that one.',
    'Drugi programi bi vaš potpis mogli da shvate kao izmenu onoga što je ranije potpisano. Odštampajte dokument u novi PDF, pa potpišite taj.',
  ],
  'The historical signature failed cryptographic or revision validation. The document was changed or damaged after it was signed. Ask whoever signed it for the file as it was signed.': [
    'The document was changed or damaged after it was signed. Ask whoever signed it for the file as it was signed.',
    'Dokument je posle potpisivanja izmenjen ili oštećen. Tražite od potpisnika datoteku kakva je potpisana.',
  ],
  'The historical signature failed cryptographic or revision validation. Whether the document was changed after it was signed cannot be told. Print it into a new PDF, and sign that one.': [
    'Whether the document was changed after it was signed cannot be told. Print it into a new PDF, and sign that one.',
    'Ne može da se utvrdi da li je dokument menjan posle potpisivanja. Odštampajte ga u novi PDF, pa potpišite taj.',
  ],
  ...alike(
    [
      'The new signature is not as it was asked for. Nothing was saved.',
      'Novi potpis nije onakav kakav je tražen. Ništa nije sačuvano.',
    ],
    'Signed output does not contain the newly created signature field.',
    'The new signature failed cryptographic or revision validation.',
    'The produced signature is not the required PAdES signature profile (got {}).',
    'The produced CEOP signature is not on the first page.',
    'The produced signature does not match the selected APR lock policy.',
  ),
  // Standard error
  'Could not append PAdES DSS data: {}': 'Podaci za kasniju proveru nisu mogli da se dodaju: {}',
} satisfies FailureTexts;
