import { expect, it } from 'vitest';
import { addressOf, completeAddress } from './address';

it.each([
  ['https://example.org/a?b=c', 'https://example.org/a?b=c'],
  ['  HTTP://Example.org ', 'http://example.org/'],
  ['mailto:ana@example.org', 'mailto:ana@example.org'],
  ['javascript:alert(1)', undefined],
  ['java\nscript:alert(1)', undefined],
  ['file:///etc/passwd', undefined],
  ['example.org', undefined],
  ['', undefined],
  // Letters that look like others are shown for what they are.
  ['https://ехample.org/', 'https://xn--ample-ywe6i.org/'],
  ['https://example.org/\u202Efdp.exe', 'https://example.org/%E2%80%AEfdp.exe'],
])('makes of %j the address %j', (url, address) => {
  expect(addressOf(url)).toBe(address);
});

it.each([
  [' https://Example.org ', 'https://Example.org'],
  ['example.org/terms?a=b:c', 'https://example.org/terms?a=b:c'],
  ['ana@example.org', 'mailto:ana@example.org'],
  // Left to be refused.
  ['ftp://example.org', 'ftp://example.org'],
  ['javascript:alert(1)', 'javascript:alert(1)'],
  ['terms', 'terms'],
  ['  ', ''],
])('takes the typed %j for %j', (typed, address) => {
  expect(completeAddress(typed)).toBe(address);
});
