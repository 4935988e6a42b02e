import type { FailureTexts } from '../failure-text';

const nothingSaved = 'Ništa nije sačuvano.';

export default [
  [
    'The output signer failed bound trust validation: {}',
    `Sertifikat više ne odgovara onome što je provera za portal našla. ${nothingSaved}`,
  ],
  [
    'The signed output contains a new or historical signature that failed bound cryptographic or revision validation.',
    `Dokument sadrži vremenski žig koji portali ne priznaju. ${nothingSaved}`,
  ],
  [
    'The prepared visible signature has no rectangle.',
    `Potpis za portal mora da ima okvir na strani. ${nothingSaved}`,
  ],
  [
    'The output signature widget does not match its prepared placement.',
    `Okvir potpisa nije na mestu koje je provereno za portal. ${nothingSaved}`,
  ],
  [
    'The output signature has no signer certificate.',
    `Novi potpis nema sertifikat potpisnika. ${nothingSaved}`,
  ],
  ...[
    'The portal signature is missing its prepared DSS.',
    'The portal signature object is unavailable for VRI validation.',
    'The portal DSS has no VRI entry for the new signature.',
    'The new signature VRI does not contain the exact prepared validation evidence.',
  ].map((english): [string, string] => [
    english,
    `Potpis ne sadrži podatke koje portal traži. ${nothingSaved}`,
  ]),
] satisfies FailureTexts;
