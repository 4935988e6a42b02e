import type { FailureTexts } from '../failure-text';

const damagedPages = 'Strane ovog PDF-a nisu ispravno zapisane';

export default [
  ['Could not inspect signatures: {}', 'Potpisi nisu mogli da se pročitaju: {}'],
  ['Could not verify signatures: {}', 'Potpisi nisu mogli da se provere: {}'],
  ['Could not verify signature: {}', 'Potpis nije mogao da se proveri: {}'],

  // Before signing
  [
    'A protected document cannot be signed. Save a copy without a password first.',
    'Zaštićen dokument ne može da se potpiše. Prvo sačuvajte kopiju bez lozinke.',
  ],
  [
    'This document is certified against all changes, so it takes no further signature.',
    'Dokument je overen tako da se više ne menja, pa ne prima nove potpise.',
  ],
  [
    'The last signer closed this document, so it takes no further signature.',
    'Poslednji potpisnik je zaključao dokument, pa on ne prima nove potpise.',
  ],
  [
    'The selected signing certificate is malformed.',
    'Izabrani sertifikat za potpisivanje nije ispravan.',
  ],
  [
    'A PIN is required to sign with this smart card.',
    'Za potpisivanje ovom karticom potreban je PIN.',
  ],
  [
    'The selected signing profile and APR lock mode are incompatible.',
    'Izabrana namena potpisa i zaključavanje za APR ne idu zajedno.',
  ],
  [
    'Run the selected portal preflight again before signing.',
    'Pre potpisivanja ponovite proveru za izabrani portal.',
  ],
  [
    'The portal preflight has no strict revocation evidence. Run it again.',
    'Provera za portal nema dokaz da sertifikat nije opozvan. Ponovite je.',
  ],
  [
    'The signing preflight is no longer valid: {}. Run it again.',
    'Provera pre potpisivanja više ne važi, jer se nešto promenilo ili je isteklo. Ponovite je.',
  ],

  [
    'The certificate has been revoked or suspended, so its signature would not be valid. Nothing was signed.',
    'Sertifikat je opozvan ili suspendovan, pa njegov potpis ne bi važio. Ništa nije potpisano.',
  ],

  // The box
  [
    'There the signature would cover what others have signed. Choose an empty place.',
    'Potpis bi na tom mestu prekrio ono što su drugi potpisali. Izaberite prazno mesto.',
  ],
  [
    'CEOP signatures must be placed on the first page.',
    'Potpis za CEOP mora da bude na prvoj strani.',
  ],
  ['The signature page is out of range.', 'Dokument nema stranu na koju potpis treba da dođe.'],
  ['Invalid signature placement: {}', 'Potpis ne može da stoji na tom mestu: {}'],
  [
    'The normalized signature rectangle is invalid.',
    'Okvir potpisa ne leži na strani ili nema površinu.',
  ],
  [
    'The signature rectangle is outside the effective page box.',
    'Okvir potpisa je izvan vidljivog dela strane.',
  ],
  ['Invalid signature page geometry: {}', 'Mesto potpisa ne može da se odredi: {}'],
  ['The PDF has no pages.', 'PDF nema strana.'],
  ['The page tree has no MediaBox.', `${damagedPages}: nemaju veličinu.`],
  [
    'The PDF CropBox does not intersect its MediaBox.',
    `${damagedPages}: isečak leži izvan strane.`,
  ],
  ['An inherited PDF page box is not an array.', `${damagedPages}: veličina nije ispravna.`],
  [
    'An inherited PDF page box must have four coordinates.',
    `${damagedPages}: veličina nema četiri broja.`,
  ],
  [
    'An inherited PDF page-box coordinate is not numeric.',
    `${damagedPages}: veličina nije zadata brojevima.`,
  ],
  [
    'An inherited PDF page box is empty or non-finite.',
    `${damagedPages}: veličina je prazna ili obrnuta.`,
  ],
  [
    'An inherited PDF page rotation is not an integer.',
    `${damagedPages}: zaokretanje nije ceo broj.`,
  ],
  [
    'A PDF page rotation is not a multiple of 90 degrees.',
    `${damagedPages}: zaokretanje nije za četvrtinu kruga.`,
  ],
  ['A PDF page-tree node is not a dictionary.', `${damagedPages}: čvor stabla nije rečnik.`],
  ['A PDF page-tree node has no Type.', `${damagedPages}: čvor stabla nema vrstu.`],
  ['A PDF page-tree Type is malformed.', `${damagedPages}: vrsta čvora nije ime.`],
  ['A PDF page-tree node has an unexpected Type.', `${damagedPages}: čvor je pogrešne vrste.`],
  [
    'A PDF page-tree Parent is not an indirect reference.',
    `${damagedPages}: veza sa višim čvorom nije ispravna.`,
  ],
  ['A PDF page has no parent page-tree node.', `${damagedPages}: strana nije u stablu.`],
  ['The PDF page tree contains a parent cycle.', `${damagedPages}: stablo se vrti u krug.`],
  ['The PDF catalog has no valid root Pages reference.', `${damagedPages}: stablo nema koren.`],
  [
    'The PDF page parent chain does not reach the catalog root.',
    `${damagedPages}: strana ne pripada stablu dokumenta.`,
  ],

  // While signing and after it
  ['Signing failed: {}', 'Potpisivanje nije uspelo: {}'],
  [
    'No font on this computer has all letters of “{}”. Install one that has them, or sign without a visible box.',
    'Nijedan font na ovom računaru nema sva slova teksta „{}“. Instalirajte font koji ih ima ili potpišite bez vidljivog polja.',
  ],
  [
    'The file was written anew while the document was being signed, so it was left as it is. Sign again.',
    'Datoteka je ponovo upisana dok je dokument potpisivan, pa je ostavljena kakva jeste. Potpišite ponovo.',
  ],
  [
    'Portal LTV embedding failed: {}',
    'Podaci koje portal traži nisu mogli da se dodaju potpisu. Ništa nije sačuvano.',
  ],
  ['Signed output cannot be inspected: {}', 'Potpisi u dokumentu ne mogu da se pročitaju: {}'],
  ['Signed output verification failed: {}', 'Potpisi u dokumentu ne mogu da se provere: {}'],
  [
    'Signed output does not contain the newly created signature field.',
    'Potpisani dokument ne sadrži novi potpis. Ništa nije sačuvano.',
  ],
  [
    'The signed output contains a malformed historical signature field.',
    'Jedan raniji potpis u dokumentu nije ispravno zapisan, pa novi ne može da se doda.',
  ],
  [
    'The historical signature failed cryptographic or revision validation.',
    'Jedan raniji potpis u dokumentu nije ispravan ili ne može da se potvrdi, pa novi ne može da se doda.',
  ],
  [
    'The new signature failed cryptographic or revision validation.',
    'Novi potpis nije prošao proveru. Ništa nije sačuvano.',
  ],
  [
    'The produced signature is not the required PAdES signature profile (got {}).',
    'Novi potpis nije vrste PAdES, nego {}. Ništa nije sačuvano.',
  ],
  [
    'The produced CEOP signature is not on the first page.',
    'Novi potpis za CEOP nije na prvoj strani. Ništa nije sačuvano.',
  ],
  [
    'The produced signature does not match the selected APR lock policy.',
    'Novi potpis ne odgovara izabranom zaključavanju za APR. Ništa nije sačuvano.',
  ],
  // Standard error
  ['Could not append PAdES DSS data: {}', 'Podaci za kasniju proveru nisu mogli da se dodaju: {}'],
  [
    'Skipping malformed certificate in LTV chain: {}',
    'Neispravan sertifikat u lancu je preskočen: {}',
  ],
] satisfies FailureTexts;
