import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

export default [
  [
    'No certificate is loaded. Load a PKCS#12 (.p12/.pfx) certificate first.',
    'Prvo izaberite datoteku sa svojim sertifikatom (.p12 ili .pfx).',
    'Choose the file with your certificate first (.p12 or .pfx).',
  ],
  [
    'Could not open the certificate. The password may be incorrect, or the file is not a valid PKCS#12 (.p12/.pfx) certificate.',
    'Sertifikat nije mogao da se otvori. Lozinka nije tačna ili u datoteci nema sertifikata (.p12 ili .pfx).',
    'The certificate could not be opened. The password is wrong, or the file holds no certificate (.p12 or .pfx).',
  ],
  ['Keys of this kind cannot be used for signing.', 'Ključem ove vrste ne može da se potpisuje.'],

  // The system's store
  [
    'Could not read system certificate store identities: {}',
    'Sertifikati u sistemu nisu mogli da se pročitaju: {}',
    'The certificates of this system could not be read: {}',
  ],
  [
    'System certificate store certificate is no longer available.',
    'Ovog sertifikata više nema u sistemu.',
    'This certificate is no longer in the system.',
  ],
  [
    'Could not access system certificate store private key: {}',
    'Ključ ovog sertifikata ne može da se koristi: {}',
    'The key of this certificate cannot be used: {}',
  ],
  [
    'The private key of this certificate is protected with a password of the system certificate store and cannot be used.',
    'Sistem čuva ključ ovog sertifikata pod lozinkom, pa ovde ne može da se koristi.',
    'The system protects the key of this certificate with a password, so it cannot be used here.',
  ],
  [
    'System certificate store signing failed: {}',
    'Potpisivanje sertifikatom iz sistema nije uspelo: {}',
    'Signing with the certificate from the system failed: {}',
  ],

  // Smart cards
  ...alike(
    'Program za ovu karticu nije mogao da se pokrene: {}',
    'The program for this card could not be started: {}',
    'Could not load the smart card driver: {}',
    'Could not start the smart card driver: {}',
  ),
  [
    'The chosen file is not a smart card driver (PKCS#11 module).',
    'Izabrana datoteka nije program za kartice.',
    'The chosen file is no program for cards.',
  ],
  [
    'Could not list card slots: {}',
    'Nijedan čitač kartica nije nađen: {}',
    'No card reader could be found: {}',
  ],
  [
    'Could not read the smart card: {}',
    'Kartica nije mogla da se pročita: {}',
    'The card could not be read: {}',
  ],
  [
    'The certificate is no longer on the smart card.',
    'Ovog sertifikata više nema na kartici.',
    'This certificate is no longer on the card.',
  ],
  ['A PIN is required to sign.', 'Za potpisivanje je potreban PIN.'],
  [
    'The smart card is no longer present. Re-insert it and try again.',
    'Kartica više nije u čitaču. Ubacite je i pokušajte ponovo.',
    'The card is no longer in the reader. Insert it and try again.',
  ],
  [
    'Another smart card is in the reader. Insert the one with the chosen certificate.',
    'U čitaču je druga kartica. Ubacite onu sa izabranim sertifikatom.',
    'Another card is in the reader. Insert the one with the chosen certificate.',
  ],
  [
    'Could not open a card session: {}',
    'Kartica se ne odaziva: {}',
    'The card does not answer: {}',
  ],
  [
    'PIN login failed: {}',
    'Kartica nije prihvatila PIN: {}',
    'The card did not accept the PIN: {}',
  ],
  [
    'Private key not found: {}',
    'Na kartici nema ključa za ovaj sertifikat: {}',
    'The card has no key for this certificate: {}',
  ],
  ...alike(
    'Potpisivanje karticom nije uspelo: {}',
    'Signing with the card failed: {}',
    'Card RSA signing failed: {}',
    'Card ECDSA signing failed: {}',
  ),
] satisfies FailureTexts;
