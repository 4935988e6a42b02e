import type { FailureTexts } from '../failure-text';

export default [
  [
    'No certificate is loaded. Load a PKCS#12 (.p12/.pfx) certificate first.',
    'Nijedan sertifikat nije učitan. Prvo učitajte PKCS#12 sertifikat (.p12/.pfx).',
  ],
  [
    'Could not open the certificate. The password may be incorrect, or the file is not a valid PKCS#12 (.p12/.pfx) certificate.',
    'Sertifikat nije mogao da se otvori. Lozinka možda nije ispravna, ili datoteka nije ispravan PKCS#12 sertifikat (.p12/.pfx).',
  ],
  [
    'Keys of this kind cannot be used for signing.',
    'Ključem ove vrste ne može da se potpisuje.',
  ],

  // The system's store
  [
    'Could not read system certificate store identities: {}',
    'Sertifikati u sistemu nisu mogli da se pročitaju: {}',
  ],
  [
    'System certificate store certificate is no longer available.',
    'Ovog sertifikata više nema u sistemu.',
  ],
  [
    'Could not access system certificate store private key: {}',
    'Ključ sertifikata u sistemu nije dostupan: {}',
  ],
  [
    'The private key of this certificate is protected with a password of the system certificate store and cannot be used.',
    'Ključ ovog sertifikata je u sistemu zaštićen lozinkom i ne može da se koristi.',
  ],
  [
    'System certificate store signing failed: {}',
    'Potpisivanje sertifikatom iz sistema nije uspelo: {}',
  ],

  // Smart cards
  [
    'Could not load the smart card driver: {}',
    'Drajver za kartice nije mogao da se učita: {}',
  ],
  [
    'The chosen file is not a smart card driver (PKCS#11 module).',
    'Izabrana datoteka nije drajver za kartice (PKCS#11 modul).',
  ],
  [
    'Could not start the smart card driver: {}',
    'Drajver za kartice nije mogao da se pokrene: {}',
  ],
  ['Could not list card slots: {}', 'Čitači kartica nisu mogli da se pročitaju: {}'],
  ['Could not read the smart card: {}', 'Kartica nije mogla da se pročita: {}'],
  ['The certificate is no longer on the smart card.', 'Ovog sertifikata više nema na kartici.'],
  ['A PIN is required to sign.', 'Za potpisivanje je potreban PIN.'],
  [
    'The smart card is no longer present. Re-insert it and try again.',
    'Kartica više nije u čitaču. Ubacite je ponovo i pokušajte još jednom.',
  ],
  [
    'Another smart card is in the reader. Insert the one with the chosen certificate.',
    'U čitaču je druga kartica. Ubacite onu sa izabranim sertifikatom.',
  ],
  ['Could not open a card session: {}', 'Veza sa karticom nije mogla da se uspostavi: {}'],
  ['PIN login failed: {}', 'Kartica nije prihvatila PIN: {}'],
  ['Private key not found: {}', 'Na kartici nema ključa za ovaj sertifikat: {}'],
  ['Card RSA signing failed: {}', 'Potpisivanje karticom nije uspelo: {}'],
  ['Card ECDSA signing failed: {}', 'Potpisivanje karticom nije uspelo: {}'],
] satisfies FailureTexts;
