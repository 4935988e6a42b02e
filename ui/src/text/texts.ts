import { texts } from '../language/language';

export const text = texts(
  {
    isCopied: 'The text is copied.',
    mayNotShow: 'Some letters may not show: no font has them.',
  },
  {
    isCopied: 'Tekst je kopiran.',
    mayNotShow: 'Neka slova se možda neće videti: nema ih ni u jednom fontu.',
  },
);
