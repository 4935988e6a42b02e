import type { FailureTexts } from '../failure-text';

export default {
  'Enter a password to protect this document.': 'Unesite lozinku kojom će dokument biti zaštićen.',
  'The owner of this PDF does not allow this. Unlock it with the owner password first.': [
    'The owner of this PDF does not allow this. Unlock it first with the password that lifts its limits.',
    'Vlasnik ovog PDF-a to ne dozvoljava. Prvo ga otključajte lozinkom koja ukida ograničenja.',
  ],
  'The owner password is needed to unlock this PDF.': [
    'Unlocking this PDF needs the password that lifts its limits.',
    'Za otključavanje ovog PDF-a potrebna je lozinka koja ukida ograničenja.',
  ],
  'The attachments of this PDF have a password of their own. Unlock the PDF with it first.':
    'Prilozi ovog PDF-a imaju svoju lozinku. Prvo njome otključajte PDF.',
} satisfies FailureTexts;
