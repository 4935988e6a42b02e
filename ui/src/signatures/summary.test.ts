import { expect, it } from 'vitest';
import type { LaterAddition, SignatureReport } from '../bridge/signatures';
import { summaryOf } from './summary';

const signed = (signerCommonName: string, later: Partial<SignatureReport> = {}) =>
  ({
    signerCommonName,
    signerFingerprint: signerCommonName,
    signerGuises: [signerCommonName.toLowerCase()],
    issuerName: 'State',
    fieldName: signerCommonName,
    validity: 'valid',
    trusted: true,
    documentIntact: true,
    coversWholeDocument: true,
    laterAdditions: [],
    laterPlaces: [],
    coveredLater: [],
    ...later,
  }) as unknown as SignatureReport;
const rect = { x: 0, y: 0, width: 1, height: 1 };
const on = (page: number, fieldName = '') => ({ page, fieldName, rect, isPagePink: false });
const added = (words: string, lines: string[] = [], more: Partial<LaterAddition> = {}): LaterAddition => ({
  ...{ kind: 'field', fieldName: 'a', page: 0, words, draws: false, isUnclear: false, lines, isOnLines: false, hasPlace: false },
  ...more,
});

it('tells who signed in which order, and that nobody signs what comes later', () => {
  expect(summaryOf([signed('Ana')])).toBe('Unchanged since it was signed by “Ana”.');
  const boris = signed('Boris', { laterPlaces: [on(0, 'Ana'), on(0, 'again')] });
  const ana = signed('Ana', { laterPlaces: [on(0, 'again')] });
  expect(summaryOf([boris, ana, signed('Boris', { trusted: false })])).toBe(
    '“Ana” signed all but what is marked pink on page 1. ' +
      'Signed in turn by “Boris”, “Ana” and “Boris”. ' +
      'The name is not verified (“Boris”).',
  );
});

it('tells each name that nobody vouches for, and which of them were not even signed', () => {
  const eve = signed('Eve', { trusted: false, certificateFlaw: 'exchangeable' });
  expect(summaryOf([eve, signed('Ana', { trusted: false })])).toContain(
    'The name is not verified, and was not signed either (“Eve”). The name is not verified (“Ana”).',
  );
});

it('says where later additions are also when a slow page leaves the verdict open', () => {
  const ana = signed('Ana', { coversWholeDocument: false, laterPlaces: [on(0, 'Eve')] });
  expect(summaryOf([ana, signed('Eve')])).toBe(
    'Signed by “Ana”, but whether it was changed since cannot be told. ' +
      'What came later is marked pink on page 1.',
  );
});

it('says what was added and where, whatever brought it', () => {
  const after = (...laterAdditions: LaterAddition[]) =>
    summaryOf([signed('Ana', { laterPlaces: [on(0)], laterAdditions })]);
  expect(after(added('not', ['The seller is', 'liable']))).toBe(
    '“Ana” signed all but what is marked pink on page 1: “not” beside “The seller is … liable”.',
  );
  expect(after(added('', ['I pay'], { draws: true, isOnLines: true }))).toContain(
    ': something drawn on “I pay”.',
  );
  expect(after(added('Ana', ['Total:'], { draws: true, isUnclear: true }))).toContain(
    ': “Ana” and something drawn beside “Total:” (other programs may show something else there).',
  );
  expect(after(added('', ['not'], { kind: 'signature' }))).toContain(': something missing beside “not”.');
  const form = Array.from({ length: 24 }, (_, i) => added(`${i}`, ['Name'], { hasPlace: true }));
  expect(after(...form, added('5. He pays more.'))).toContain(
    ': “5. He pays more.”, “0” beside “Name” and 23 more.',
  );
  const small = 'Signed by Ana in Belgrade for the buyer, who has read all of it twice, for 900 000';
  expect(after(added(small, ['Total:']))).toContain('… 900 … 000” beside “Total:”');
  const comments = Array.from({ length: 20 }, () => added('ok'));
  const inSentences = Array.from({ length: 4 }, () => added('not', ['The', 'end']));
  expect(after(...comments, added('900 euros', ['Price:']), ...inSentences)).toMatch(
    /(“not” beside “The … end”, ){4}“900 euros” beside “Price:” and 20 more/,
  );
  const unseen = added('', [], { page: null });
  expect(summaryOf([signed('Ana', { laterAdditions: [unseen] })])).toBe(
    '“Ana” signed all but the field “a”.',
  );
});

it('counts pages as people do', () => {
  const ana = signed('Ana', { laterPlaces: [on(0, 'Boris'), on(1, 'Boris')] });
  expect(summaryOf([ana, signed('Boris')])).toContain('marked pink on pages 1 and 2.');
});

it('tells marks from a paper that is pink itself', () => {
  const ana = signed('Ana', { laterPlaces: [{ ...on(0, 'Boris'), isPagePink: true }] });
  expect(summaryOf([ana, signed('Boris')])).toContain(
    'There is other pink on page 1: what is marked stands beside the bars at the edge of the paper.',
  );
});

it('tells signers apart whose names look alike', () => {
  const ana = signed('Ana', { laterPlaces: [on(0, 'false')] });
  const other = signed('ANA', { issuerName: 'Eve', laterPlaces: [on(0, 'Boris')] });
  expect(summaryOf([ana, other, signed('Boris')])).toBe(
    '“Ana” (certificate issued by “State”) signed all but what is marked pink on page 1. ' +
      'What “Boris” added was not signed by “ANA” (another certificate issued by “Eve”) either. ' +
      'Signed in turn by “Ana” (certificate issued by “State”), ' +
      '“ANA” (another certificate issued by “Eve”) and “Boris”.',
  );
  expect(summaryOf([ana, ana])).not.toContain('certificate issued');
});

it('says of a changed document what to do', () => {
  expect(summaryOf([])).toMatch(/^The signature cannot be read/);
  const changed = { documentIntact: false, coveredLater: [on(0, 'Eve')] };
  expect(summaryOf([signed('Ana', changed), signed('Eve')])).toBe(
    'Changed after it was signed by “Ana”. Do not rely on it: ask “Ana” for the file as it was ' +
      'signed. On page 1, the signature of “Eve” covers or alters what was signed.',
  );
});
