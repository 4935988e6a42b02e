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
] satisfies FailureTexts;
