import type { FailureTexts } from '../failure-text';

export default [
  [
    'Enter a password to protect this document.',
    'Unesite lozinku kojom će dokument biti zaštićen.',
  ],
  [
    'The owner password is needed to unlock this PDF.',
    'Za otključavanje ovog PDF-a potrebna je vlasnička lozinka.',
  ],
] satisfies FailureTexts;
