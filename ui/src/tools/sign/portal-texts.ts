import { texts } from '../../language/language';

export const text = texts({
  purpose: ['Signed for', 'Potpisuje se za'],
  purposes: {
    standard: ['Anybody', 'Bilo koga'],
    ceop: ['CEOP, building permits', 'CEOP, građevinske dozvole'],
    apr: ['APR, business registers', 'APR, privredni registri'],
    euprava: ['eUprava, public services', 'eUprava, javne usluge'],
  },
  noPortals: [
    'Documents cannot be prepared for portals here.',
    'Ovde dokumenti ne mogu da se pripreme za portale.',
  ],
  others: ['Other signers', 'Drugi potpisnici'],
  isLast: ['I am the last one', 'Potpisujem poslednji'],
  isLastHint: [
    'Nobody can sign or change the document after you.',
    'Posle vas niko ne može da potpiše ni da menja dokument.',
  ],
  othersFollow: ['Others sign after me', 'Posle mene potpisuju drugi'],
  checks: ['What the portal asks for', 'Šta portal traži'],
  check: ['Check', 'Proveri'],
  checkAgain: ['Check again', 'Proveri ponovo'],
  checking: ['Checking…', 'Proverava se…'],
  isDigitised: ['This is a scan of an original', 'Ovo je skeniran original'],
  notDetermined: [
    'Could not be found out. Check your connection, then check again.',
    'Nije moglo da se utvrdi. Proverite vezu sa internetom, pa proverite ponovo.',
  ],
  checkFirst: ['Check first what the portal asks for.', 'Prvo proverite šta portal traži.'],
  notReady: [
    'The portal would refuse the document. The checks say what to do.',
    'Portal bi odbio dokument. Uz provere piše šta da uradite.',
  ],
  /** What holds when a check is passed, and else what is wrong and what people can do. */
  codes: {
    'document.pages': {
      passed: ['The document has pages', 'Dokument ima strane'],
      failed: ['The document has no pages.', 'Dokument nema strana.'],
    },
    'document.text': {
      passed: ['Its text can be read', 'Tekst može da se čita'],
      failed: [
        'It has only pictures, so it seems to be a scan. Say below if it is one of an original.',
        'Sadrži samo slike, pa je verovatno skeniran. Označite ispod ako je to skeniran original.',
      ],
    },
    'document.signatures': {
      passed: ['It takes a new signature', 'Prima nov potpis'],
      failed: [
        'An earlier signature or time-stamp stands in the way. Use the document as it was before.',
        'Smeta raniji potpis ili vremenski žig. Uzmite dokument kakav je bio pre toga.',
      ],
    },
    'certificate.validity': {
      passed: ['The certificate is valid and made for signing', 'Sertifikat važi i namenjen je potpisivanju'],
      failed: [
        'The certificate is not valid today, or not made for signing. Choose another one.',
        'Sertifikat danas ne važi ili nije za potpisivanje. Izaberite drugi.',
      ],
    },
    'certificate.qcSemantics': {
      passed: ['It is a qualified one', 'Sertifikat je kvalifikovan'],
      failed: [
        'The certificate is not a qualified one. Cards often hold several: choose the one for signing.',
        'Sertifikat nije kvalifikovan. Na kartici ih često ima više: izaberite onaj za potpis.',
      ],
    },
    'certificate.tslService': {
      passed: ['The state has approved its issuer', 'Država je odobrila izdavaoca'],
      failed: [
        'The state has not approved the issuer of this certificate, so portals refuse it.',
        'Država nije odobrila izdavaoca ovog sertifikata, pa ga portali odbijaju.',
      ],
    },
    'certificate.chain': {
      passed: ['Its issuer vouches for it', 'Izdavalac jemči za sertifikat'],
      failed: [
        'Its issuer does not vouch for it any more. Ask for a new one.',
        'Izdavalac više ne jemči za sertifikat. Zatražite nov.',
      ],
    },
    'certificate.revocation': {
      passed: ['It was not revoked', 'Sertifikat nije opozvan'],
      failed: [
        'The certificate was revoked. Ask its issuer for a new one.',
        'Sertifikat je opozvan. Zatražite nov od izdavaoca.',
      ],
    },
    'certificate.qscdOperation': {
      passed: [
        'Its key is on a card or another secure device',
        'Ključ je na kartici ili drugom bezbednom uređaju',
      ],
      failed: [
        'A certificate from a file is not enough. Use your card.',
        'Sertifikat iz datoteke nije dovoljan. Koristite svoju karticu.',
      ],
    },
    'signature.placement': {
      passed: ['The signature can be seen where the portal wants it', 'Potpis se vidi tamo gde portal traži'],
      failed: [
        'Place the signature box on a page. For CEOP it has to be the first one.',
        'Postavite okvir potpisa na stranu. Za CEOP to mora da bude prva.',
      ],
    },
    'signature.timestampService': {
      passed: ['The state has approved the time-stamp server', 'Država je odobrila server za vremenski žig'],
      failed: [
        'The time-stamp server does not work, or is not approved. Enter another one, or do without.',
        'Server za vremenski žig ne radi ili nije odobren. Unesite drugi ili potpišite bez žiga.',
      ],
    },
  },
});
