import { texts } from '../../language/language';

/** What holds when a check is passed, and else what is wrong and what people can do. */
type Codes = Record<string, { passed: string; failed: string }>;

const english: Codes = {
  'document.pages': { passed: 'The document has pages', failed: 'The document has no pages.' },
  'document.text': {
    passed: 'Its text can be read',
    failed: 'It has only pictures, so it seems to be a scan. Say below if it is one of an original.',
  },
  'document.signatures': {
    passed: 'It takes a new signature',
    failed: 'An earlier signature or time-stamp stands in the way. Use the document as it was before.',
  },
  'certificate.validity': {
    passed: 'The certificate is valid and made for signing',
    failed: 'The certificate is not valid today, or not made for signing. Choose another one.',
  },
  'certificate.qcSemantics': {
    passed: 'It is a qualified one',
    failed: 'The certificate is not a qualified one. Cards often hold several: choose the one for signing.',
  },
  'certificate.tslService': {
    passed: 'The state has approved its issuer',
    failed: 'The state has not approved the issuer of this certificate, so portals refuse it.',
  },
  'certificate.chain': {
    passed: 'Its issuer vouches for it',
    failed: 'Its issuer does not vouch for it any more. Ask for a new one.',
  },
  'certificate.revocation': {
    passed: 'It was not revoked',
    failed: 'The certificate was revoked. Ask its issuer for a new one.',
  },
  'certificate.qscdOperation': {
    passed: 'Its key is on a card or another secure device',
    failed: 'A certificate from a file is not enough. Use your card.',
  },
  'signature.placement': {
    passed: 'The signature can be seen where the portal wants it',
    failed: 'Place the signature box on a page. For CEOP it has to be the first one.',
  },
  'signature.timestampService': {
    passed: 'The state has approved the time-stamp server',
    failed: 'The time-stamp server does not work, or is not approved. Enter another one, or do without.',
  },
};

const serbian: Codes = {
  'document.pages': { passed: 'Dokument ima strane', failed: 'Dokument nema strana.' },
  'document.text': {
    passed: 'Tekst može da se čita',
    failed: 'Sadrži samo slike, pa je verovatno skeniran. Označite ispod ako je to skeniran original.',
  },
  'document.signatures': {
    passed: 'Prima nov potpis',
    failed: 'Smeta raniji potpis ili vremenski žig. Uzmite dokument kakav je bio pre toga.',
  },
  'certificate.validity': {
    passed: 'Sertifikat važi i namenjen je potpisivanju',
    failed: 'Sertifikat danas ne važi ili nije za potpisivanje. Izaberite drugi.',
  },
  'certificate.qcSemantics': {
    passed: 'Sertifikat je kvalifikovan',
    failed: 'Sertifikat nije kvalifikovan. Na kartici ih često ima više: izaberite onaj za potpis.',
  },
  'certificate.tslService': {
    passed: 'Država je odobrila izdavaoca',
    failed: 'Država nije odobrila izdavaoca ovog sertifikata, pa ga portali odbijaju.',
  },
  'certificate.chain': {
    passed: 'Izdavalac jemči za sertifikat',
    failed: 'Izdavalac više ne jemči za sertifikat. Zatražite nov.',
  },
  'certificate.revocation': {
    passed: 'Sertifikat nije opozvan',
    failed: 'Sertifikat je opozvan. Zatražite nov od izdavaoca.',
  },
  'certificate.qscdOperation': {
    passed: 'Ključ je na kartici ili drugom bezbednom uređaju',
    failed: 'Sertifikat iz datoteke nije dovoljan. Koristite svoju karticu.',
  },
  'signature.placement': {
    passed: 'Potpis se vidi tamo gde portal traži',
    failed: 'Postavite okvir potpisa na stranu. Za CEOP to mora da bude prva.',
  },
  'signature.timestampService': {
    passed: 'Država je odobrila server za vremenski žig',
    failed: 'Server za vremenski žig ne radi ili nije odobren. Unesite drugi ili potpišite bez žiga.',
  },
};

export const text = texts(
  {
    purpose: 'Signed for',
    purposes: {
      standard: 'Anybody',
      ceop: 'CEOP, building permits',
      apr: 'APR, business registers',
      euprava: 'eUprava, public services',
    },
    noPortals: 'Documents cannot be prepared for portals here.',
    others: 'Other signers',
    isLast: 'I am the last one',
    isLastHint: 'Nobody can sign or change the document after you.',
    othersFollow: 'Others sign after me',
    checks: 'What the portal asks for',
    check: 'Check',
    checkAgain: 'Check again',
    checking: 'Checking…',
    isDigitised: 'This is a scan of an original',
    notDetermined: 'Could not be found out. Check your connection, then check again.',
    checkFirst: 'Check first what the portal asks for.',
    notReady: 'The portal would refuse the document. The checks say what to do.',
    codes: english,
  },
  {
    purpose: 'Potpisuje se za',
    purposes: {
      standard: 'Bilo koga',
      ceop: 'CEOP, građevinske dozvole',
      apr: 'APR, privredni registri',
      euprava: 'eUprava, javne usluge',
    },
    noPortals: 'Ovde dokumenti ne mogu da se pripreme za portale.',
    others: 'Drugi potpisnici',
    isLast: 'Potpisujem poslednji',
    isLastHint: 'Posle vas niko ne može da potpiše ni da menja dokument.',
    othersFollow: 'Posle mene potpisuju drugi',
    checks: 'Šta portal traži',
    check: 'Proveri',
    checkAgain: 'Proveri ponovo',
    checking: 'Proverava se…',
    isDigitised: 'Ovo je skeniran original',
    notDetermined: 'Nije moglo da se utvrdi. Proverite vezu sa internetom, pa proverite ponovo.',
    checkFirst: 'Prvo proverite šta portal traži.',
    notReady: 'Portal bi odbio dokument. Uz provere piše šta da uradite.',
    codes: serbian,
  },
);
