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

const qualification = (texts: Record<string, string>) => (key: string) =>
  texts[key.slice(key.lastIndexOf('.') + 1)] ?? texts.indeterminate!;

/** Tells whom it concerns where it is not all signers. */
const doubt =
  (list: typeof few, one: string, several: string) => (names: readonly string[], isOfAll: boolean) =>
    `${names.length > 1 ? several : one}${isOfAll ? '' : ` (${list(names)})`}.`;

export const text = texts(
  {
    cannotChange: 'A signed document cannot be changed.',
    signatures: 'Signatures',

    // The line above the document
    more: 'More',
    less: 'Less',
    formIsClosed: 'The form can’t be filled in here any more.',
    checking:
      'This document is signed. Its signatures are being checked: until then, do not rely on what it says.',
    notChecked: 'This document is signed, but that cannot be checked.',
    unreadable: 'The signature cannot be read, so whether this document was changed cannot be told.',
    isDrawnOn: 'The change is what you have drawn.',
    all: listOf('and'),
    server: (name: string) => `the time-stamp server ${name}`,
    isCovered: (name: string, page: number) =>
      `On page ${page}, the signature of ${name || 'somebody else'} covers or alters what was signed.`,
    few,
    oneOf: (lines: readonly string[]) =>
      lines.length > 1 ? `${lines[0]} (and ${lines.length - 1} more)` : (lines[0] ?? ''),
    lookAt: (pages: string, lines: string) =>
      `Look at page ${pages}: something new stands in or beside ${lines || 'what was there'}.`,
    signedInTurn: (names: readonly string[]) => `Signed in turn by ${few(names)}.`,
    filledAfter: (signer: string, fields: readonly string[]) =>
      `Filled in after ${signer} signed: ${fields.length > 3 ? `${fields.length} fields` : few(fields)}.`,
    commentedAfter: (signer: string, pages: readonly string[]) =>
      `Comments were added on page ${few(pages)} after ${signer} signed.`,
    addedAfter: (signer: string, by: string) =>
      by ? `Added by ${by} after ${signer} signed` : `Added after ${signer} signed`,
    isMarked: (signer: string, pages: readonly string[], labels: string) =>
      `${signer} signed all but what is marked pink on page ${few(pages)}${labels && `, beside ${labels}`}.`,
    norSigned: (added: string, names: string) =>
      `What ${added} added was not signed by ${names} either.`,
    pointAtBars: 'Point at a bar beside the paper to see who added that.',
    isPink: (pages: readonly string[]) =>
      `There is other pink on page ${few(pages)}: what is marked stands beside the bars at the edge of the paper.`,
    laterIsMarked: (pages: readonly string[]) => `What came later is marked pink on page ${few(pages)}.`,
    notSigned: (names: string) => `Not signed by ${names}`,
    otherwiseUnchanged: 'Otherwise unchanged.',
    doNotRely: (names: string) =>
      `Do not rely on it: ask ${names || 'whoever signed'} for the file as it was signed.`,
    summaries: {
      unchanged: (names: string) =>
        names ? `Unchanged since it was signed by ${names}.` : 'Unchanged since it was signed.',
      unclear: (names: string) =>
        names
          ? `Signed by ${names}, but whether it was changed since cannot be told.`
          : 'Signed, but whether it was changed since cannot be told.',
      changed: (names: string) =>
        names ? `Changed after it was signed by ${names}.` : 'Changed after it was signed.',
      broken: (names: string) =>
        names
          ? `Not what ${names} signed: the document was altered or damaged.`
          : 'Not what was signed: the document was altered or damaged.',
    },
    doubts: {
      revoked: doubt(few, 'The certificate has been revoked', 'The certificates have been revoked'),
      expired: doubt(few, 'The certificate had expired before', 'The certificates had expired before'),
      notYetValid: doubt(few, 'The certificate was not valid yet', 'The certificates were not valid yet'),
      exchangeable: doubt(
        few,
        'The name is not verified, and was not signed either',
        'The names are not verified, and were not signed either',
      ),
      unverified: doubt(few, 'The name is not verified', 'The names are not verified'),
    },

    // The list
    none: 'Nobody has signed this document yet.',
    signNow: 'Sign…',
    checkAgain: 'Check again',
    showOnPage: 'Show on its page',
    isInvisible: 'Cannot be seen on the pages',
    signatureOf: (name: string) => `Signature of ${name}`,
    nameless: 'Unknown signer',
    somebody: 'somebody unknown',
    namesake: (name: string, issuer: string, isFirst: boolean) =>
      `${name} (${isFirst ? '' : 'another '}certificate issued by ${issuer})`,
    timestampBy: (name: string) => `Time-stamp by ${name || 'an unknown server'}`,
    findings: {
      unchanged: 'Unchanged since signing',
      commented: 'Comments were added after this signature',
      filled: 'Fields were filled in after this signature',
      unclear: 'Cannot be checked completely',
      changed: 'Changed after signing',
      broken: 'Does not fit the document, which was altered or damaged',
    },
    identity: 'Name',
    identities: {
      verified: 'Verified',
      unverified: 'Not verified: a certificate can bear any name',
      revoked: 'Not verified: the certificate was revoked, so somebody else may have signed',
      expired: 'Not verified: the certificate had expired before it was used',
      notYetValid: 'Not verified: the certificate was used before it was valid',
      exchangeable:
        'Not verified: the signature does not cover the name, so anybody could have put in another one',
    },
    why: 'Why',
    filledLater: 'Filled in later',
    alsoLater: 'Also later',
    signedLater: (name: string, pages: string) =>
      pages ? `${name} signed and added something on page ${pages}.` : `${name} signed.`,
    commentedLater: (pages: string) => `Comments were added on page ${pages}.`,
    obstacles: {
      certificateIsMissing: 'The signer’s certificate is missing',
      methodIsUnknown: 'It was made with a method that is out of date, or unknown here',
      partIsUnsigned:
        'A part of the document lies where no signature covers it, so anybody could have changed it',
    },
    time: 'Time',
    provenTime: (time: string) => `${time}, proven by a time-stamp`,
    stampedTime: (time: string) => `${time}, by a time-stamp of a server that is not verified`,
    claimedTime: (time: string) => `${time}, as the signer says`,
    reason: 'Reason',
    place: 'Place',
    covers: 'Covers',
    wholeDocument: 'The whole document',
    wholeBeforeOthers: 'The whole document, but not the signatures after it',
    earlierVersion: 'An earlier version of the document',
    qualified: 'Qualified signature',
    qualification: qualification({
      qualified: 'Yes, equal to one by hand',
      notQualified: 'No: the certificate is not a qualified one',
      revoked: 'No: the certificate was revoked',
      unsupportedTrust: 'Cannot be told: the certificate comes from another country',
      trustUnavailable: 'Cannot be told: OrvanPDF has no list of trusted issuers here',
      documentTimestamp: 'Does not apply: this is a time-stamp, and it is valid',
      documentTimestampInvalid: 'Does not apply: this is a time-stamp, and it is not valid',
      documentTimestampIndeterminate: 'Does not apply: this is a time-stamp that cannot be verified',
      unknownSignatureType: 'Cannot be told: the signature is of an unknown kind',
      invalidCrypto: 'No: the signature does not hold for this document',
      integrityUnknown: 'Cannot be told: the signature cannot be checked completely',
      unprovenTime: 'Cannot be told: nothing proves when it was signed',
      indeterminate: 'Cannot be told',
    }),
    details: 'Details',
    certificate: 'Certificate',
    issuer: 'Issued by',
    approvedAs: 'In the trusted list as',
    kind: 'Level',
    documentTimestamp: 'Time-stamp for the whole document',
    field: 'Field',
    limits: 'After signing',
    certified: 'The signer has limited later changes.',
    locked: 'The signer has locked the fields.',
    findingsOfCheck: 'Findings, for experts',
  },
  {
    cannotChange: 'Potpisan dokument ne može da se menja.',
    more: 'Još',
    less: 'Manje',
    formIsClosed: 'Obrazac ovde više ne može da se popunjava.',
    signatures: 'Potpisi',

    checking:
      'Dokument je potpisan. Potpisi se proveravaju: do tada se ne oslanjajte na ono što piše.',
    notChecked: 'Dokument je potpisan, ali to ne može da se proveri.',
    unreadable: 'Potpis ne može da se pročita, pa ni da se utvrdi da li je dokument menjan.',
    isDrawnOn: 'Izmena je ono što ste nacrtali.',
    all: listOf('i'),
    server: (name: string) => `server za vremenski žig ${name}`,
    isCovered: (name: string, page: number) =>
      `Potpis na strani ${page} (${name || 'neko drugi'}) prekriva ili menja ono što je potpisano.`,
    few: malo,
    oneOf: (lines: readonly string[]) =>
      lines.length > 1 ? `${lines[0]} (i još ${lines.length - 1})` : (lines[0] ?? ''),
    lookAt: (pages: string, lines: string) =>
      `Pogledajte stranu ${pages}: nešto novo stoji ${
        lines ? `na tekstu ili pored teksta ${lines}` : 'na onome što je tu bilo ili pored toga'
      }.`,
    signedInTurn: (names: readonly string[]) => `Potpisi redom: ${malo(names)}.`,
    filledAfter: (signer: string, fields: readonly string[]) =>
      `Popunjena polja posle potpisa ${signer}: ${fields.length > 3 ? fields.length : malo(fields)}.`,
    commentedAfter: (signer: string, pages: readonly string[]) =>
      `Posle potpisa ${signer} dodati su komentari na strani ${malo(pages)}.`,
    addedAfter: (signer: string, by: string) =>
      by ? `Dodato uz potpis ${by}, posle potpisa ${signer}` : `Dodato posle potpisa ${signer}`,
    isMarked: (signer: string, pages: readonly string[], labels: string) =>
      `Potpis ${signer} ne važi za ono što je označeno ružičasto: strana ${malo(pages)}${
        labels && `, pored teksta ${labels}`
      }.`,
    norSigned: (added: string, names: string) =>
      `Potpis ${names} ne važi ni za ono što je dodato uz potpis ${added}.`,
    pointAtBars: 'Pokažite na traku pored papira da vidite ko je to dodao.',
    isPink: (pages: readonly string[]) =>
      `Ima i drugog ružičastog (strana ${malo(pages)}): označeno je ono što stoji uz trake na ivici papira.`,
    laterIsMarked: (pages: readonly string[]) =>
      `Ono što je dodato kasnije označeno je ružičasto: strana ${malo(pages)}.`,
    notSigned: (names: string) => `Za ovo ne važi potpis ${names}`,
    otherwiseUnchanged: 'Ostalo nije menjano.',
    doNotRely: (names: string) =>
      `Ne oslanjajte se na to: tražite od potpisnika${names && ` (${names})`} datoteku kakva je potpisana.`,
    summaries: {
      unchanged: (names: string) =>
        names
          ? `Nije menjano od potpisivanja. Potpis: ${names}.`
          : 'Nije menjano od potpisivanja.',
      unclear: (names: string) =>
        names
          ? `Ne može da se utvrdi da li je menjano posle potpisivanja. Potpis: ${names}.`
          : 'Ne može da se utvrdi da li je menjano posle potpisivanja.',
      changed: (names: string) =>
        names
          ? `Izmenjeno posle potpisivanja. Potpis: ${names}.`
          : 'Izmenjeno posle potpisivanja.',
      broken: (names: string) =>
        names
          ? `Izmenjeno ili oštećeno od potpisivanja. Potpis: ${names}.`
          : 'Izmenjeno ili oštećeno od potpisivanja.',
    },
    doubts: {
      revoked: doubt(malo, 'Sertifikat je opozvan', 'Sertifikati su opozvani'),
      expired: doubt(malo, 'Sertifikat je pre toga istekao', 'Sertifikati su pre toga istekli'),
      notYetValid: doubt(malo, 'Sertifikat tada još nije važio', 'Sertifikati tada još nisu važili'),
      exchangeable: doubt(
        malo,
        'Ime nije potvrđeno, a nije ni potpisano',
        'Imena nisu potvrđena, a nisu ni potpisana',
      ),
      unverified: doubt(malo, 'Ime nije potvrđeno', 'Imena nisu potvrđena'),
    },

    none: 'Ovaj dokument još niko nije potpisao.',
    signNow: 'Potpiši…',
    checkAgain: 'Proveri ponovo',
    showOnPage: 'Prikaži na strani',
    isInvisible: 'Ne vidi se na stranama',
    signatureOf: (name: string) => `Potpis: ${name}`,
    nameless: 'Nepoznat potpisnik',
    somebody: 'nepoznate osobe',
    namesake: (name: string, issuer: string, isFirst: boolean) =>
      `${name} (${isFirst ? '' : 'drugi '}sertifikat, izdavalac ${issuer})`,
    timestampBy: (name: string) => `Vremenski žig: ${name || 'nepoznat server'}`,
    findings: {
      unchanged: 'Bez izmena od potpisivanja',
      commented: 'Komentari su dodati posle ovog potpisa',
      filled: 'Polja su popunjena posle ovog potpisa',
      unclear: 'Ne može potpuno da se proveri',
      changed: 'Izmenjeno posle potpisivanja',
      broken: 'Ne odgovara dokumentu, jer je izmenjen ili oštećen',
    },
    identity: 'Ime',
    identities: {
      verified: 'Potvrđeno',
      unverified: 'Nije potvrđeno: u sertifikatu može da stoji bilo koje ime',
      revoked: 'Nije potvrđeno: sertifikat je opozvan, pa je možda potpisao neko drugi',
      expired: 'Nije potvrđeno: sertifikat je istekao pre nego što je upotrebljen',
      notYetValid: 'Nije potvrđeno: sertifikat je upotrebljen pre nego što je počeo da važi',
      exchangeable: 'Nije potvrđeno: potpis ne obuhvata ime, pa je svako mogao da stavi drugo',
    },
    why: 'Zašto',
    filledLater: 'Popunjeno kasnije',
    alsoLater: 'Još kasnije',
    signedLater: (name: string, pages: string) =>
      pages ? `Potpis ${name}, uz koji je nešto dodato na strani ${pages}.` : `Potpis ${name}.`,
    commentedLater: (pages: string) => `Dodati su komentari na strani ${pages}.`,
    obstacles: {
      certificateIsMissing: 'Nedostaje sertifikat potpisnika',
      methodIsUnknown: 'Napravljen je postupkom koji je zastareo ili ovde nije poznat',
      partIsUnsigned:
        'Deo dokumenta nalazi se tamo gde ga nijedan potpis ne obuhvata, pa je svako mogao da ga izmeni',
    },
    time: 'Vreme',
    provenTime: (time: string) => `${time}, dokazano vremenskim žigom`,
    stampedTime: (time: string) => `${time}, po vremenskom žigu servera koji nije potvrđen`,
    claimedTime: (time: string) => `${time}, po navodu potpisnika`,
    reason: 'Razlog',
    place: 'Mesto',
    covers: 'Obuhvata',
    wholeDocument: 'Ceo dokument',
    wholeBeforeOthers: 'Ceo dokument, bez potpisa posle njega',
    earlierVersion: 'Raniju verziju dokumenta',
    qualified: 'Kvalifikovan potpis',
    qualification: qualification({
      qualified: 'Da, jednak svojeručnom',
      notQualified: 'Ne: sertifikat nije kvalifikovan',
      revoked: 'Ne: sertifikat je opozvan',
      unsupportedTrust: 'Ne može da se utvrdi: sertifikat je iz druge države',
      trustUnavailable: 'Ne može da se utvrdi: nema spiska izdavalaca kojima se veruje',
      documentTimestamp: 'Ne odnosi se: ovo je vremenski žig, i ispravan je',
      documentTimestampInvalid: 'Ne odnosi se: ovo je vremenski žig, i nije ispravan',
      documentTimestampIndeterminate: 'Ne odnosi se: ovo je vremenski žig koji ne može da se potvrdi',
      unknownSignatureType: 'Ne može da se utvrdi: potpis je nepoznate vrste',
      invalidCrypto: 'Ne: potpis ne važi za ovaj dokument',
      integrityUnknown: 'Ne može da se utvrdi: potpis ne može potpuno da se proveri',
      unprovenTime: 'Ne može da se utvrdi: ništa ne dokazuje kada je potpisan',
      indeterminate: 'Ne može da se utvrdi',
    }),
    details: 'Detalji',
    certificate: 'Sertifikat',
    issuer: 'Izdavalac',
    approvedAs: 'Na listi poverenja kao',
    kind: 'Nivo',
    documentTimestamp: 'Vremenski žig za ceo dokument',
    field: 'Polje',
    limits: 'Posle potpisa',
    certified: 'Potpisnik je ograničio kasnije izmene.',
    locked: 'Potpisnik je zaključao polja.',
    findingsOfCheck: 'Nalaz provere, za stručnjake (na engleskom)',
  },
);
