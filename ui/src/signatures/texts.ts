import { texts } from '../language/language';

export const text = texts(
  { isSigned: 'This document is signed. Only a copy without its signatures can be changed.' },
  { isSigned: 'Dokument je potpisan. Može da se menja samo kopija bez potpisa.' },
);
