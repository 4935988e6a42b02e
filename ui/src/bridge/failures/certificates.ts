import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default {
  'No certificate is loaded. Load a PKCS#12 (.p12/.pfx) certificate first.': [
    'Choose the file with your certificate first (.p12 or .pfx).',
    'Prvo izaberite datoteku sa svojim sertifikatom (.p12 ili .pfx).',
  ],
  'Could not open the certificate. The password may be incorrect, or the file is not a valid PKCS#12 (.p12/.pfx) certificate.':
    [
      'The certificate could not be opened. The password is wrong, or the file holds no certificate (.p12 or .pfx).',
      'Sertifikat nije mogao da se otvori. Lozinka nije tačna ili u datoteci nema sertifikata (.p12 ili .pfx).',
    ],
  'Keys of this kind cannot be used for signing.': 'Ključem ove vrste ne može da se potpisuje.',

  // The system's store
  'Could not read system certificate store identities: {}': [
    'The certificates of this system could not be read: {}',
    'Sertifikati u sistemu nisu mogli da se pročitaju: {}',
  ],
  'System certificate store certificate is no longer available.': [
    'This certificate is no longer in the system.',
    'Ovog sertifikata više nema u sistemu.',
  ],
  'Could not access system certificate store private key: {}': [
    'The key of this certificate cannot be used: {}',
    'Ključ ovog sertifikata ne može da se koristi: {}',
  ],
  'The private key of this certificate is protected with a password of the system certificate store and cannot be used.':
    [
      'The system protects the key of this certificate with a password, so it cannot be used here.',
      'Sistem čuva ključ ovog sertifikata pod lozinkom, pa ovde ne može da se koristi.',
    ],
  'System certificate store signing failed: {}': [
    'Signing with the certificate from the system failed: {}',
    'Potpisivanje sertifikatom iz sistema nije uspelo: {}',
  ],

  // Smart cards
  ...alike(
    [
      'The program for this card could not be started: {}',
      'Program za ovu karticu nije mogao da se pokrene: {}',
    ],
    'Could not load the smart card driver: {}',
    'Could not start the smart card driver: {}',
  ),
  'The chosen file is not a smart card driver (PKCS#11 module).': [
    'The chosen file is no program for cards.',
    'Izabrana datoteka nije program za kartice.',
  ],
  'Could not list card slots: {}': [
    'No card reader could be found: {}',
    'Nijedan čitač kartica nije nađen: {}',
  ],
  'Could not read the smart card: {}': [
    'The card could not be read: {}',
    'Kartica nije mogla da se pročita: {}',
  ],
  'The certificate is no longer on the smart card.': [
    'This certificate is no longer on the card.',
    'Ovog sertifikata više nema na kartici.',
  ],
  'A PIN is required to sign.': 'Za potpisivanje je potreban PIN.',
  'The smart card is no longer present. Re-insert it and try again.': [
    'The card is no longer in the reader. Insert it and try again.',
    'Kartica više nije u čitaču. Ubacite je i pokušajte ponovo.',
  ],
  'Another smart card is in the reader. Insert the one with the chosen certificate.': [
    'Another card is in the reader. Insert the one with the chosen certificate.',
    'U čitaču je druga kartica. Ubacite onu sa izabranim sertifikatom.',
  ],
  'Could not open a card session: {}': ['The card does not answer: {}', 'Kartica se ne odaziva: {}'],
  'PIN login failed: {}': ['The card did not accept the PIN: {}', 'Kartica nije prihvatila PIN: {}'],
  'Private key not found: {}': [
    'The card has no key for this certificate: {}',
    'Na kartici nema ključa za ovaj sertifikat: {}',
  ],
  ...alike(
    ['Signing with the card failed: {}', 'Potpisivanje karticom nije uspelo: {}'],
    'Card RSA signing failed: {}',
    'Card ECDSA signing failed: {}',
  ),
} satisfies FailureTexts;
