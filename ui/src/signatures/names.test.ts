import { expect, it } from 'vitest';
import { setLanguage } from '../language/language';
import { quoted, seenText } from './names';

it('lets no name change the sentence around it', () => {
  expect(quoted('none')).toBe('“none”');
  expect(quoted('Date”. All is as it was. “x')).toBe("“Date'. All is as it was. 'x”");
  expect(quoted("Anaˮ and ❞Marko''")).toBe("“Ana' and 'Marko'”");
  expect(quoted('Date '.repeat(99))).toBe(`“${'Date '.repeat(8).trim()}…”`);
  expect(seenText('Eve\u202E\u2066\u200B\u3164 \n M')).toBe('Eve M');
  expect(seenText('می\u200Cخواهم')).toBe('می\u200Cخواهم');
  expect(quoted('דנה')).toBe('“\u2068דנה\u2069”');
});

it('puts names in the quotation marks of the language in use', () => {
  setLanguage('sr');
  expect(quoted('Ana „Anči“ Ilić')).toBe("„Ana 'Anči' Ilić“");
  setLanguage('en');
});
