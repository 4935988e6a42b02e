import { alike } from '../alike';
import type { FailureTexts } from '../failure-text';

const nothingSaved = 'Ništa nije sačuvano.';

export default {
  'The output signer failed bound trust validation: {}': [
    'The certificate is no longer the one that was checked for the portal. Nothing was saved.',
    `Sertifikat više ne odgovara onome što je provera za portal našla. ${nothingSaved}`,
  ],
  'The signed output contains a new or historical signature that failed bound cryptographic or revision validation.':
    [
      'The document has a time-stamp that portals do not accept. Nothing was saved.',
      `Dokument sadrži vremenski žig koji portali ne priznaju. ${nothingSaved}`,
    ],
  'The prepared visible signature has no rectangle.': [
    'A signature for the portal needs a box on a page. Nothing was saved.',
    `Potpis za portal mora da ima okvir na strani. ${nothingSaved}`,
  ],
  ...alike(
    [
      'The signature lacks what the portal asks for. Nothing was saved.',
      `Potpis ne sadrži podatke koje portal traži. ${nothingSaved}`,
    ],
    'The output signature widget does not match its prepared placement.',
    'The output signature has no signer certificate.',
    'The portal signature is missing its prepared DSS.',
    'The portal DSS has no VRI entry for the new signature.',
    'The new signature VRI does not contain the exact prepared validation evidence.',
  ),
} satisfies FailureTexts;
