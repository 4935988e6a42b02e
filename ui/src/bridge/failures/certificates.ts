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
] satisfies FailureTexts;
