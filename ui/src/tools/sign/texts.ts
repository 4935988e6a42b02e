import { texts } from '../../language/language';

export const text = texts({
  title: ['Sign', 'Potpiši'],
  isProtected: [
    'A protected document cannot be signed. Save a copy without a password first.',
    'Zaštićen dokument ne može da se potpiše. Prvo sačuvajte kopiju bez lozinke.',
  ],
  takesNoMore: (verdict: string) => [
    `This document takes no further signature. ${verdict}`,
    `Dokument ne prima nove potpise. ${verdict}`,
  ],
  isDrawnOn: [
    'What you have added would break the signature that is here already. Undo it, then sign.',
    'Ono što ste dodali pokvarilo bi potpis koji već postoji. Opozovite to, pa potpišite.',
  ],

  certificate: ['Certificate', 'Sertifikat'],
  noCertificates: [
    'Choose the file with your certificate. It usually ends in .p12 or .pfx.',
    'Izaberite datoteku sa svojim sertifikatom. Obično se završava na .p12 ili .pfx.',
  ],
  looking: ['Looking for certificates…', 'Traže se sertifikati…'],
  fromFile: ['From a file…', 'Iz datoteke…'],
  lookAgain: ['Look again', 'Traži ponovo'],
  sources: {
    file: ['File', 'Datoteka'],
    system: ['From the system', 'Iz sistema'],
    card: ['Card', 'Kartica'],
  },
  needsPassword: ['Asks for its password', 'Traži lozinku'],
  expired: (date: string) => [`Expired on ${date}`, `Istekao ${date}`],
  notYetValid: ['Not valid yet', 'Još ne važi'],
  notForSigning: ['Not made for signing', 'Nije za potpisivanje'],
  isUnavailable: ['Its key cannot be used', 'Njegov ključ ne može da se koristi'],
  noCard: [
    'No card with a certificate was found. Insert it, wait until its reader is ready, and look again.',
    'Nema kartice sa sertifikatom. Ubacite je, sačekajte da čitač bude spreman i tražite ponovo.',
  ],
  copyReport: ['Copy details for support', 'Kopiraj podatke za podršku'],
  reportCopied: [
    'The details are copied. Paste them into a message to whoever helps you with the card.',
    'Podaci su kopirani. Nalepite ih u poruku onome ko vam pomaže oko kartice.',
  ],
  certificateFiles: ['Certificates', 'Sertifikati'],
  password: ['Password of the certificate', 'Lozinka sertifikata'],

  withoutCertificate: ['Without a certificate', 'Bez sertifikata'],
  pictureOnly: ['Picture of a signature…', 'Slika potpisa…'],

  box: ['Signature box', 'Okvir potpisa'],
  visible: ['On a page', 'Na strani'],
  invisible: ['Invisible', 'Nevidljiv'],
  invisibleHint: [
    'It counts as much, and changes nothing that is seen.',
    'Važi isto, a ne menja ništa što se vidi.',
  ],
  drawHint: [
    'Draw the box on a page, or click where it should be.',
    'Nacrtajte okvir na strani ili kliknite na mesto gde treba da bude.',
  ],
  placed: (page: number) => [
    `On page ${page}. Drag it, or move it with the arrow keys.`,
    `Na strani ${page}. Prevucite ga ili pomerajte strelicama.`,
  ],
  putHere: (page: number) => [`Put it on page ${page}`, `Stavi na stranu ${page}`],
  isFull: (page: number) => [
    `Page ${page} has no free place for the box: it would cover something. You can put it on another page, or sign invisibly.`,
    `Na strani ${page} nema slobodnog mesta za okvir: prekrio bi nešto. Možete ga staviti na drugu stranu ili potpisati nevidljivo.`,
  ],
  onPage: (page: number) => [`On page ${page}`, `Na strani ${page}`],
  name: ['Name', 'Ime'],
  reason: ['Reason', 'Razlog'],
  place: ['Place', 'Mesto'],
  contact: ['Contact', 'Kontakt'],
  language: ['Language of the box', 'Jezik okvira'],

  proofs: ['For those who check it', 'Za one koji ga proveravaju'],
  timestamp: ['Time-stamp: proves when it was signed', 'Vremenski žig: dokazuje kada je potpisano'],
  server: ['Address of the time-stamp server', 'Adresa servera za vremenski žig'],
  longTermData: ['Data for checks in later years', 'Podaci za provere narednih godina'],

  isExpired: [
    'The certificate has expired. Others will not accept the signature.',
    'Sertifikat je istekao. Drugi neće prihvatiti potpis.',
  ],
  isNotYetValid: [
    'The certificate is not valid yet. Others will not accept the signature.',
    'Sertifikat još ne važi. Drugi neće prihvatiti potpis.',
  ],
  isNotForSigning: [
    'The certificate was not made for signing. Others may refuse the signature.',
    'Sertifikat nije napravljen za potpisivanje. Drugi mogu da odbiju potpis.',
  ],
  formStaysOpen: [
    'What is filled in later is not signed by you. Fill in the form first.',
    'Za ono što se popuni kasnije vaš potpis ne važi. Prvo popunite obrazac.',
  ],
  takesUnsaved: [
    'Your unsaved changes go into the signed file, and into no other.',
    'Nesačuvane izmene ulaze u potpisanu datoteku, i ni u koju drugu.',
  ],
  chooseFirst: ['Choose a certificate first.', 'Prvo izaberite sertifikat.'],
  drawFirst: ['Place the box first.', 'Prvo postavite okvir.'],
  covers: (word: string) => [
    `The box covers “${word}”, which others have signed. Move it to an empty place.`,
    `Okvir prekriva „${word}“, što su drugi potpisali. Pomerite ga na prazno mesto.`,
  ],
  serverFirst: [
    'Enter the address of a time-stamp server, or sign without a time-stamp.',
    'Unesite adresu servera za vremenski žig ili potpišite bez žiga.',
  ],
  signNow: ['Sign…', 'Potpiši…'],

  dialogTitle: ['Sign this document?', 'Potpisati dokument?'],
  signer: ['Signed by', 'Potpisuje'],
  document: ['Document', 'Dokument'],
  signedFile: ['Signed file', 'Potpisana datoteka'],
  pin: ['PIN of the card', 'PIN kartice'],
  pinHint: [
    'A card locks itself after a few wrong PINs.',
    'Kartica se zaključava posle nekoliko pogrešnih PIN-ova.',
  ],
  pinHintLast: [
    'The card has one last try. If this PIN is wrong, the card locks itself.',
    'Kartici je ostao poslednji pokušaj. Ako PIN bude pogrešan, ona se zaključava.',
  ],
  remedies: {
    WrongPin: [
      'That PIN was wrong. Type it again with care: the card allows only a few tries.',
      'PIN nije tačan. Unesite ga pažljivo ponovo: kartica dozvoljava samo nekoliko pokušaja.',
    ],
    LastPinTry: [
      'That PIN was wrong, and there is one last try. If it is wrong too, the card locks itself.',
      'PIN nije tačan, a ostao je poslednji pokušaj. Ako i on bude pogrešan, kartica se zaključava.',
    ],
    PinLocked: [
      'The card is locked after too many wrong PINs. Whoever issued it can unlock it.',
      'Kartica je zaključana posle previše pogrešnih PIN-ova. Može da je otključa onaj ko ju je izdao.',
    ],
    PinDoesNotFit: [
      'The card takes no PIN of this length. Type it again with care.',
      'Kartica ne prima PIN te dužine. Unesite ga pažljivo ponovo.',
    ],
    PinNotSet: [
      'The PIN of this card must be set or changed first, with the program that came with it.',
      'PIN ove kartice prvo mora da se postavi ili promeni, programom koji ste dobili uz nju.',
    ],
    CardGone: [
      'The card with this certificate is not in the reader. Insert it and try again.',
      'Kartica sa ovim sertifikatom nije u čitaču. Ubacite je i pokušajte ponovo.',
    ],
    TimestampFailed: [
      'The time-stamp server gave no usable answer, so nothing was signed. Check its address, or sign without a time-stamp.',
      'Server za vremenski žig nije dao upotrebljiv odgovor, pa ništa nije potpisano. Proverite adresu ili potpišite bez žiga.',
    ],
    TimestampWorthless: [
      'The certificate of the time-stamp server has expired, so its time-stamps prove nothing. Nothing was signed. Choose another server, or sign without a time-stamp.',
      'Sertifikat servera za vremenski žig je istekao, pa njegovi žigovi ništa ne dokazuju. Ništa nije potpisano. Izaberite drugi server ili potpišite bez žiga.',
    ],
  },
  pageIsGone: [
    'The page with the signature box is gone. Place the box again.',
    'Strane sa okvirom potpisa više nema. Postavite okvir ponovo.',
  ],

  suffix: ['signed', 'potpisan'],
  signed: (name: string) => [`“${name}” is signed.`, `„${name}“ je potpisan.`],
  signedBefore: (name: string) => [
    `“${name}” is signed, without what you changed meanwhile.`,
    `„${name}“ je potpisan, bez onoga što ste u međuvremenu izmenili.`,
  ],
  hasTimestamp: ['It has a time-stamp.', 'Ima vremenski žig.'],
  isProven: ['A time-stamp proves when.', 'Vremenski žig dokazuje kada.'],
  missesTimestamp: [
    'It has no time-stamp: no server is known for this certificate.',
    'Nema vremenski žig: za ovaj sertifikat nije poznat server.',
  ],
  noTimestamp: ['It has no time-stamp.', 'Nema vremenski žig.'],
  hasData: ['It has the data for checks in later years.', 'Sadrži podatke za provere narednih godina.'],
  missesData: (missing: readonly string[]) => [
    `The data for checks in later years are not complete. Missing: ${missing.join('; ')}.`,
    `Podaci za provere narednih godina nisu potpuni. Nedostaje: ${missing.join('; ')}.`,
  ],
  missing: {
    revocation: (name: string) => [
      `an answer whether the certificate “${name}” was revoked`,
      `odgovor da li je sertifikat „${name}“ opozvan`,
    ],
    issuer: (name: string) => [
      `the certificate of whoever issued “${name}”`,
      `sertifikat onoga ko je izdao „${name}“`,
    ],
  },
  noData: ['It has no data for checks in later years.', 'Nema podataka za provere narednih godina.'],
  signAgain: ['Add another signature', 'Dodaj još jedan potpis'],
});
