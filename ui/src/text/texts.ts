import { texts } from '../language/language';

export const text = texts(
  {
    isCopied: 'The text is copied.',
    marksLost:
      'This change has removed a black-out mark, or a part of one. Check that all you want hidden is still marked.',
  },
  {
    isCopied: 'Tekst je kopiran.',
    marksLost:
      'Ovom izmenom je uklonjena oznaka za zacrnjivanje ili njen deo. Proverite da li je i dalje označeno sve što želite da sakrijete.',
  },
);
