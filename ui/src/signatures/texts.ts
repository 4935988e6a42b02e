import { texts } from '../language/language';

const listOf = (last: string) => (names: readonly string[]) =>
  names.length < 2 ? (names[0] ?? '') : `${names.slice(0, -1).join(', ')} ${last} ${names.at(-1)}`;

/** People read two names or three, and of the others only how many there are. */
const fewOf = (last: string, more: (count: number) => string) => (names: readonly string[]) =>
  names.length < 4
    ? listOf(last)(names)
    : `${names[0]}, ${names[1]} ${last} ${more(names.length - 2)}`;
const few = fewOf('and', (count) => `${count} more`);
const malo = fewOf('i', (count) => `još ${count}`);

const strane = (pages: readonly string[]) => `${pages.length > 1 ? 'strane' : 'strana'} ${malo(pages)}`;
const onPages = (pages: readonly string[]) => `on page${pages.length > 1 ? 's' : ''} ${few(pages)}`;

const qualification = (texts: Record<string, string>) => (key: string) =>
  texts[key.slice(key.lastIndexOf('.') + 1)] ?? texts.indeterminate!;

/** Tells whom it concerns where it is not all signers. */
const doubt =
  (list: typeof few, one: string, several: string) =>
  (names: readonly string[], isOfAll: boolean) =>
    `${names.length > 1 ? several : one}${isOfAll ? '' : ` (${list(names)})`}.`;

export const text = texts({
  cannotChange: ['A signed document cannot be changed.', 'Potpisan dokument ne može da se menja.'],
  signatures: ['Signatures', 'Potpisi'],
  // The line above the document
  more: ['More', 'Još'],
  less: ['Less', 'Manje'],
  formIsClosed: [
    'The form can’t be filled in here any more.',
    'Obrazac ovde više ne može da se popunjava.',
  ],
  checking: [
    'This document is signed. Its signatures are being checked: until then, do not rely on what it says.',
    'Dokument je potpisan. Potpisi se proveravaju: do tada se ne oslanjajte na ono što piše.',
  ],
  notChecked: [
    'This document is signed, but that cannot be checked.',
    'Dokument je potpisan, ali to ne može da se proveri.',
  ],
  unreadable: [
    'The signature cannot be read, so whether this document was changed cannot be told.',
    'Potpis ne može da se pročita, pa ni da se utvrdi da li je dokument menjan.',
  ],
  isDrawnOn: ['The change is what you have added.', 'Izmena je ono što ste dodali.'],
  server: (name: string) => [`the time-stamp server ${name}`, `server za vremenski žig ${name}`],
  isCovered: (name: string, page: number) => [
    `On page ${page}, the signature of ${name || 'somebody else'} covers or alters what was signed.`,
    `Potpis na strani ${page} (${name || 'neko drugi'}) prekriva ili menja ono što je potpisano.`,
  ],
  few: [few, malo],
  signedInTurn: (names: readonly string[]) => [
    `Signed ${names.length > 1 ? 'in turn ' : ''}by ${few(names)}.`,
    `${names.length > 1 ? 'Potpisi redom' : 'Potpis'}: ${malo(names)}.`,
  ],
  // What came later, and where
  laterIsMarked: (pages: readonly string[], signer: string) => [
    `What came ${signer ? `after ${signer} signed` : 'later'} is marked pink ${onPages(pages)}.`,
    `Ono što je dodato ${signer ? `posle potpisa ${signer}` : 'kasnije'} označeno je ružičasto: ${strane(pages)}.`,
  ],
  isUnclear: (pages: readonly string[]) => [
    `Other programs may show something else in what came later ${onPages(pages)}.`,
    `Drugi programi mogu u onome što je dodato kasnije da prikažu nešto drugo: ${strane(pages)}.`,
  ],
  isMarked: (additions: string) => [
    `Marked pink: ${additions}.`,
    `Označeno ružičasto: ${additions}.`,
  ],
  isUnseen: (additions: string) => [
    `New, but not seen here: ${additions}.`,
    `Novo, a ovde se ne vidi: ${additions}.`,
  ],
  additions: {
    comment: (_: string, page: string) => [`a comment on page ${page}`, `komentar (strana ${page})`],
    field: (name: string) => [`the field ${name}`, `polje ${name}`],
    signature: (name: string) => [`the signature ${name}`, `potpis ${name}`],
  },
  addedAfter: (signer: string, by: string) => [
    by ? `Added by ${by} after ${signer} signed` : `Added after ${signer} signed`,
    by ? `Dodato uz potpis ${by}, posle potpisa ${signer}` : `Dodato posle potpisa ${signer}`,
  ],
  norSigned: (signer: string, pages: readonly string[]) => [
    `Not all that is marked pink ${onPages(pages)} was signed by ${signer}.`,
    `Nije sve što je označeno ružičasto (${strane(pages)}) obuhvaćeno potpisom ${signer}.`,
  ],
  withoutMarks: [
    'What came after signing comes along without its pink marks.',
    'Ono što je dodato posle potpisivanja ide dalje bez ružičastih oznaka.',
  ],
  pointAtBars: [
    'Point at a bar beside the paper to see who added that.',
    'Pokažite na traku pored papira da vidite ko je to dodao.',
  ],
  isPink: (pages: readonly string[]) => [
    `There is other pink ${onPages(pages)}: what is marked stands beside the bars at the edge of the paper.`,
    `Ima i drugog ružičastog (${strane(pages)}): označeno je ono što stoji uz trake na ivici papira.`,
  ],
  notSigned: (names: string) => [`Not signed by ${names}`, `Za ovo ne važi potpis ${names}`],
  otherwiseUnchanged: ['Otherwise unchanged.', 'Ostalo nije menjano.'],
  doNotRely: (names: string) => [
    `Do not rely on it: ask ${names || 'whoever signed'} for the file as it was signed.`,
    `Ne oslanjajte se na to: tražite od potpisnika${names && ` (${names})`} datoteku kakva je potpisana.`,
  ],
  summaries: {
    unchanged: (names: string) => [
      names ? `Unchanged since it was signed by ${names}.` : 'Unchanged since it was signed.',
      names ? `Nije menjano od potpisivanja. Potpis: ${names}.` : 'Nije menjano od potpisivanja.',
    ],
    unclear: (names: string) => [
      names
        ? `Signed by ${names}, but whether it was changed since cannot be told.`
        : 'Signed, but whether it was changed since cannot be told.',
      names
        ? `Ne može da se utvrdi da li je menjano posle potpisivanja. Potpis: ${names}.`
        : 'Ne može da se utvrdi da li je menjano posle potpisivanja.',
    ],
    changed: (names: string) => [
      names ? `Changed after it was signed by ${names}.` : 'Changed after it was signed.',
      names ? `Izmenjeno posle potpisivanja. Potpis: ${names}.` : 'Izmenjeno posle potpisivanja.',
    ],
    broken: (names: string) => [
      names
        ? `Not what ${names} signed: the document was altered or damaged.`
        : 'Not what was signed: the document was altered or damaged.',
      names
        ? `Izmenjeno ili oštećeno od potpisivanja. Potpis: ${names}.`
        : 'Izmenjeno ili oštećeno od potpisivanja.',
    ],
  },
  doubts: {
    revoked: [
      doubt(few, 'The certificate has been revoked', 'The certificates have been revoked'),
      doubt(malo, 'Sertifikat je opozvan', 'Sertifikati su opozvani'),
    ],
    expired: [
      doubt(few, 'The certificate had expired before', 'The certificates had expired before'),
      doubt(malo, 'Sertifikat je pre toga istekao', 'Sertifikati su pre toga istekli'),
    ],
    notYetValid: [
      doubt(few, 'The certificate was not valid yet', 'The certificates were not valid yet'),
      doubt(malo, 'Sertifikat tada još nije važio', 'Sertifikati tada još nisu važili'),
    ],
    exchangeable: [
      doubt(
        few,
        'The name is not verified, and was not signed either',
        'The names are not verified, and were not signed either',
      ),
      doubt(
        malo,
        'Ime nije potvrđeno, a nije ni potpisano',
        'Imena nisu potvrđena, a nisu ni potpisana',
      ),
    ],
    unverified: [
      doubt(few, 'The name is not verified', 'The names are not verified'),
      doubt(malo, 'Ime nije potvrđeno', 'Imena nisu potvrđena'),
    ],
  },
  // The list
  none: ['Nobody has signed this document yet.', 'Ovaj dokument još niko nije potpisao.'],
  signNow: ['Sign…', 'Potpiši…'],
  checkAgain: ['Check again', 'Proveri ponovo'],
  showOnPage: ['Show on its page', 'Prikaži na strani'],
  isInvisible: ['Cannot be seen on the pages', 'Ne vidi se na stranama'],
  signatureOf: (name: string) => [`Signature of ${name}`, `Potpis: ${name}`],
  nameless: ['Unknown signer', 'Nepoznat potpisnik'],
  somebody: ['somebody unknown', 'nepoznate osobe'],
  namesake: (name: string, issuer: string, isFirst: boolean) => [
    `${name} (${isFirst ? '' : 'another '}certificate issued by ${issuer})`,
    `${name} (${isFirst ? '' : 'drugi '}sertifikat, izdavalac ${issuer})`,
  ],
  timestampBy: (name: string) => [
    `Time-stamp by ${name || 'an unknown server'}`,
    `Vremenski žig: ${name || 'nepoznat server'}`,
  ],
  findings: {
    unchanged: ['Unchanged since signing', 'Bez izmena od potpisivanja'],
    commented: [
      'Comments were added after this signature',
      'Komentari su dodati posle ovog potpisa',
    ],
    filled: ['Fields were filled in after this signature', 'Polja su popunjena posle ovog potpisa'],
    unclear: ['Cannot be checked completely', 'Ne može potpuno da se proveri'],
    changed: ['Changed after signing', 'Izmenjeno posle potpisivanja'],
    broken: [
      'Does not fit the document, which was altered or damaged',
      'Ne odgovara dokumentu, jer je izmenjen ili oštećen',
    ],
  },
  identity: ['Name', 'Ime'],
  identities: {
    verified: ['Verified', 'Potvrđeno'],
    unverified: [
      'Not verified: a certificate can bear any name',
      'Nije potvrđeno: u sertifikatu može da stoji bilo koje ime',
    ],
    revoked: [
      'Not verified: the certificate was revoked, so somebody else may have signed',
      'Nije potvrđeno: sertifikat je opozvan, pa je možda potpisao neko drugi',
    ],
    expired: [
      'Not verified: the certificate had expired before it was used',
      'Nije potvrđeno: sertifikat je istekao pre nego što je upotrebljen',
    ],
    notYetValid: [
      'Not verified: the certificate was used before it was valid',
      'Nije potvrđeno: sertifikat je upotrebljen pre nego što je počeo da važi',
    ],
    exchangeable: [
      'Not verified: the signature does not cover the name, so anybody could have put in another one',
      'Nije potvrđeno: potpis ne obuhvata ime, pa je svako mogao da stavi drugo',
    ],
  },
  why: ['Why', 'Zašto'],
  later: ['Later', 'Kasnije'],
  signedLater: (name: string, pages: readonly string[]) => [
    `${name} signed${pages.length > 0 ? ` ${onPages(pages)}` : ''}.`,
    `Potpis ${name}${pages.length > 0 ? `: ${strane(pages)}` : ''}.`,
  ],
  addedLater: (pages: readonly string[]) => [
    `Something was added ${onPages(pages)}.`,
    `Na ${pages.length > 1 ? 'stranama' : 'strani'} ${malo(pages)} je nešto dodato.`,
  ],
  obstacles: {
    certificateIsMissing: [
      'The signer’s certificate is missing',
      'Nedostaje sertifikat potpisnika',
    ],
    methodIsUnknown: [
      'It was made with a method that is out of date, or unknown here',
      'Napravljen je postupkom koji je zastareo ili ovde nije poznat',
    ],
    partIsUnsigned: [
      'A part of the document lies where no signature covers it, so anybody could have changed it',
      'Deo dokumenta nalazi se tamo gde ga nijedan potpis ne obuhvata, pa je svako mogao da ga izmeni',
    ],
    hasSecondReading: [
      'Other programs may show something else in this document than you see here',
      'Drugi programi mogu u ovom dokumentu da prikažu nešto drugo nego što ovde vidite',
    ],
  },
  time: ['Time', 'Vreme'],
  provenTime: (time: string) => [
    `${time}, proven by a time-stamp`,
    `${time}, dokazano vremenskim žigom`,
  ],
  stampedTime: (time: string) => [
    `${time}, by a time-stamp of a server that is not verified`,
    `${time}, po vremenskom žigu servera koji nije potvrđen`,
  ],
  claimedTime: (time: string) => [`${time}, as the signer says`, `${time}, po navodu potpisnika`],
  reason: ['Reason', 'Razlog'],
  place: ['Place', 'Mesto'],
  covers: ['Covers', 'Obuhvata'],
  wholeDocument: ['The whole document', 'Ceo dokument'],
  wholeBeforeOthers: [
    'The whole document, but not what came after it',
    'Ceo dokument, bez onoga što je dodato posle njega',
  ],
  earlierVersion: ['An earlier version of the document', 'Raniju verziju dokumenta'],
  qualified: ['Qualified signature', 'Kvalifikovan potpis'],
  qualification: [
    qualification({
      qualified: 'Yes, equal to one by hand',
      notQualified: 'No: the certificate is not a qualified one',
      revoked: 'No: the certificate was revoked',
      unsupportedTrust: 'Cannot be told: the certificate comes from another country',
      trustUnavailable: 'Cannot be told: OrvanPDF has no list of trusted issuers here',
      documentTimestamp: 'Does not apply: this is a time-stamp, and it is valid',
      documentTimestampInvalid: 'Does not apply: this is a time-stamp, and it is not valid',
      documentTimestampIndeterminate:
        'Does not apply: this is a time-stamp that cannot be verified',
      unknownSignatureType: 'Cannot be told: the signature is of an unknown kind',
      invalidCrypto: 'No: the signature does not hold for this document',
      integrityUnknown: 'Cannot be told: the signature cannot be checked completely',
      unprovenTime: 'Cannot be told: nothing proves when it was signed',
      indeterminate: 'Cannot be told',
    }),
    qualification({
      qualified: 'Da, jednak svojeručnom',
      notQualified: 'Ne: sertifikat nije kvalifikovan',
      revoked: 'Ne: sertifikat je opozvan',
      unsupportedTrust: 'Ne može da se utvrdi: sertifikat je iz druge države',
      trustUnavailable: 'Ne može da se utvrdi: nema spiska izdavalaca kojima se veruje',
      documentTimestamp: 'Ne odnosi se: ovo je vremenski žig, i ispravan je',
      documentTimestampInvalid: 'Ne odnosi se: ovo je vremenski žig, i nije ispravan',
      documentTimestampIndeterminate:
        'Ne odnosi se: ovo je vremenski žig koji ne može da se potvrdi',
      unknownSignatureType: 'Ne može da se utvrdi: potpis je nepoznate vrste',
      invalidCrypto: 'Ne: potpis ne važi za ovaj dokument',
      integrityUnknown: 'Ne može da se utvrdi: potpis ne može potpuno da se proveri',
      unprovenTime: 'Ne može da se utvrdi: ništa ne dokazuje kada je potpisan',
      indeterminate: 'Ne može da se utvrdi',
    }),
  ],
  details: ['Details', 'Detalji'],
  certificate: ['Certificate', 'Sertifikat'],
  issuer: ['Issued by', 'Izdavalac'],
  approvedAs: ['In the trusted list as', 'Na listi poverenja kao'],
  kind: ['Level', 'Nivo'],
  documentTimestamp: ['Time-stamp for the whole document', 'Vremenski žig za ceo dokument'],
  field: ['Field', 'Polje'],
  limits: ['After signing', 'Posle potpisa'],
  certified: ['The signer has limited later changes.', 'Potpisnik je ograničio kasnije izmene.'],
  locked: ['The signer has locked the fields.', 'Potpisnik je zaključao polja.'],
  findingsOfCheck: ['Findings, for experts', 'Nalaz provere, za stručnjake (na engleskom)'],
});
