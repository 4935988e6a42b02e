import { texts } from '../language/language';

export const text = texts(
  { question: 'Open this address outside the program?', open: 'Open' },
  { question: 'Otvoriti ovu adresu izvan programa?', open: 'Otvori' },
);
