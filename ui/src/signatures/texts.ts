import { texts } from '../language/language';

export const text = texts(
  {
    isSigned: 'This document is signed. Only a copy without its signatures can be changed.',
    cannotChange: 'A signed document cannot be changed.',
  },
  {
    isSigned: 'Dokument je potpisan. Može da se menja samo kopija bez potpisa.',
    cannotChange: 'Potpisan dokument ne može da se menja.',
  },
);
