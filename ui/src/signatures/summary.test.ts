import { expect, it } from 'vitest';
import type { LaterAddition, SignatureReport } from '../bridge/signatures';
import { lastBefore, originOf, unawareSigners } from './later';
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
const addition = (more: Partial<LaterAddition> = {}): LaterAddition => ({
  ...{ kind: 'signature', fieldName: 'a', page: 0, isUnclear: false },
  ...more,
});

it('tells who signed in which order, and that nobody signs what comes later', () => {
  expect(summaryOf([signed('Ana')])).toBe('Unchanged since it was signed by “Ana”.');
  const boris = signed('Boris', { laterPlaces: [on(0, 'Ana'), on(0, 'again')] });
  const ana = signed('Ana', { laterPlaces: [on(0, 'again')] });
  expect(summaryOf([boris, ana, signed('Boris', { trusted: false })])).toBe(
    'Signed in turn by “Boris”, “Ana” and “Boris”. ' +
      'What came after “Ana” signed is marked pink on page 1. ' +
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

it('says where something came later, and never what it says', () => {
  const box = { laterPlaces: [on(1, 'Marko')], laterAdditions: [addition({ page: 1 })] };
  expect(summaryOf([signed('Ana', box), signed('Marko')])).toBe(
    'Signed in turn by “Ana” and “Marko”. What came after “Ana” signed is marked pink on page 2.',
  );
  const alone = (page: number | null, isUnclear: boolean) => {
    const laterAdditions = [addition({ kind: 'field', page, isUnclear })];
    return summaryOf([signed('Ana', { laterPlaces: page === null ? [] : [on(page)], laterAdditions })]);
  };
  expect(alone(0, true)).toBe(
    'Other programs may show something else in what came later on page 1. ' +
      'Signed by “Ana”. What came later is marked pink on page 1.',
  );
  expect(alone(null, false)).toBe('Signed by “Ana”. New, but not seen here: the field “a”.');
});

it('says of each signer what nobody signed since', () => {
  const ana = signed('Ana', { laterPlaces: [on(0, 'Marko'), on(0)] });
  const marko = signed('Marko', { laterPlaces: [on(0)] });
  expect(summaryOf([ana, marko])).toBe(
    'Not all that is marked pink on page 1 was signed by “Marko”. ' +
      'Signed in turn by “Ana” and “Marko”. What came after “Ana” signed is marked pink on page 1. ' +
      'Point at a bar beside the paper to see who added that.',
  );
});

it('tells of each mark who had signed before, also where two read as one word', () => {
  const at = (x: number) => ({ ...on(0), rect: { x, y: 0.5, width: 0.1, height: 0.1 } });
  const reports = [signed('Ana', { laterPlaces: [at(0.1), at(0.2)] }), signed('Marko', { laterPlaces: [at(0.2)] })];
  const unaware = unawareSigners(reports);
  const titles = reports[0]!.laterPlaces.map((place) => originOf('', lastBefore(place, unaware), reports));
  expect(titles).toEqual(['Added after “Ana” signed', 'Added after “Ana” and “Marko” signed']);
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
    'Signed in turn by “Ana” (certificate issued by “State”), ' +
      '“ANA” (another certificate issued by “Eve”) and “Boris”. ' +
      'What came after “Ana” (certificate issued by “State”) signed is marked pink on page 1. ' +
      'Point at a bar beside the paper to see who added that.',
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
  const laterAdditions = [addition({ kind: 'comment' }), addition({ kind: 'comment', page: 4 })];
  const noted = signed('Ana', { documentIntact: false, laterPlaces: [on(0)], laterAdditions });
  expect(summaryOf([noted])).toMatch(/^Changed after .* “Ana”. Marked pink: a comment on page 1. Do/);
});
