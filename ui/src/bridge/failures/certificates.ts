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
] satisfies FailureTexts;
