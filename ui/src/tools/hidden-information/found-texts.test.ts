import { beforeEach, expect, it } from 'vitest';
import { setLanguage } from '../../language/language';
import { describeFinding } from './found-texts';

const describe = (detail: string) =>
  describeFinding({ category: 'metadata', count: 1, detail, removable: true, checked: true });

beforeEach(() => setLanguage('sr'));

it.each([
  [
    '2 metadata values (Title: Plan (old), Company: X). Covers the /Info dictionary and every XMP packet.',
    'Ukupno 2 (Naslov: Plan (old), Company: X).',
  ],
  [
    '1 metadata value (Link destinations: Kos). Covers the /Info dictionary and every XMP packet.',
    'Ukupno 1 (Odredišta veza: Kos).',
  ],
  ['1 comment.', 'Ukupno 1.'],
  ['3 comments and markups by Ana — “Fix”, “Fix”.', 'Ukupno 3, autor: Ana — „Fix“, „Fix“.'],
  [
    '2 form fields (a, b), 1 with a value. 1 of them is a signature field.',
    'Ukupno 2 (a, b), popunjeno 1. Za potpis: 1.',
  ],
  [
    '4 invisible text objects on several pages (page 1, page 3) — “secret (old)”.',
    'Nevidljivih delova teksta: 4 (strana 1, strana 3) — „secret (old)“.',
  ],
  [
    '2 words that cannot be seen on 1 page (page 3) — “Ana”, “Kos”. They have the colour of what is behind them, lie under something, are too small, or their font is missing here. Whoever searches or copies the text finds them. Redaction takes them out.',
    'Reči koje se ne vide: 2 (strana 3) — „Ana“, „Kos“.',
  ],
  [
    '1 page is cropped (page 2: 40% hidden, content confirmed outside).',
    'Ukupno 1 (strana 2: skriveno 40%, van okvira sigurno ima sadržaja).',
  ],
  [
    '1 link (https://a.rs); 2 JavaScript or launch actions (document open action (JavaScript), page 1 annotation Launch action).',
    'Veza: 1 (https://a.rs); Radnji i skripti: 2 (skripta pri otvaranju dokumenta, strana 1, radnja: Launch).',
  ],
  ['1 JavaScript or launch action (named document script (JavaScript)).', 'Radnji i skripti: 1 (skripta dokumenta).'],
])('tells in Serbian: %s', (detail, serbian) => {
  expect(describe(detail).found).toBe(serbian);
});

it('tells people in plain words what was found and what they should know', () => {
  setLanguage('en');
  const remark =
    'Removing field actions also removes calculated fields: a form that adds up its own totals will stop doing so.';
  const found = '2 JavaScript or launch actions (document open action (JavaScript), page 1 annotation Launch action).';
  expect(describe(`${found} ${remark}`)).toEqual({
    found: '2 automatic actions (document open action, page 1 annotation Launch action).',
    remark: 'A form that calculates will no longer do so.',
  });
  const metadata = '2 metadata values (Producer: X, ModDate: soon)';
  expect(describe(`${metadata}. Covers the /Info dictionary and every XMP packet.`)).toEqual({
    found: '2 values (Written by: X, Modified: soon).',
    remark: '',
  });
});
