import type { FailureTexts } from '../failure-text';

// What the system says after the colon of other messages.
export default [
  ['No such file or directory', 'datoteka ili fascikla ne postoji'],
  ['Permission denied', 'nemate dozvolu'],
  ['Not a regular file', 'to nije obična datoteka'],
  ['The file name is not valid', 'ime datoteke nije ispravno'],
  ['No space left on device', 'na disku nema više mesta'],
  ['Read-only file system', 'na ovaj disk ne može da se piše'],
  ['Is a directory', 'to je fascikla'],
  // Two sentences that the program puts together.
  [
    '{} Redacting part of it would have meant removing the whole image, so this redaction was refused instead.\n\n{}',
    '{} Zacrnjivanjem njenog dela uklonila bi se cela slika, pa je zacrnjivanje odbijeno.\n\n{}',
  ],
] satisfies FailureTexts;
