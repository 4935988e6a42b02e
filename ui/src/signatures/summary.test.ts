import { expect, it } from 'vitest';
import type { SignatureReport } from '../bridge/signatures';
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
    fieldsFilledLater: [],
    pagesCommentedLater: [],
    touchedLater: [],
    laterSignatures: [],
    laterPlaces: [],
    coveredLater: [],
    ...later,
  }) as unknown as SignatureReport;
const rect = { x: 0, y: 0, width: 1, height: 1 };
const on = (page: number, fieldName = '') => ({ page, fieldName, rect, isPagePink: false, lines: [] as string[] });

it('tells who signed in which order, and that nobody signs what comes later', () => {
  expect(summaryOf([signed('Ana')])).toBe('Unchanged since it was signed by “Ana”.');
  const boris = signed('Boris', { laterPlaces: [on(0, 'Ana'), on(0, 'again')] });
  const ana = signed('Ana', { laterPlaces: [on(0, 'again')] });
  expect(summaryOf([boris, ana, signed('Boris', { trusted: false })])).toBe(
    'Signed in turn by “Boris”, “Ana” and “Boris”. ' +
      '“Ana” signed all but what is marked pink on page 1. ' +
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

it('names what a signature stands beside, which may ask for an amount', () => {
  const laterSignatures = [{ ...on(0, 'Eve'), lines: ['Total'] }];
  const ana = signed('Ana', { laterPlaces: [on(0, 'Eve')], laterSignatures });
  expect(summaryOf([ana, signed('Eve')])).toContain('marked pink on page 1, beside “Total”.');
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
      '“Ana” (certificate issued by “State”) signed all but what is marked pink on page 1. ' +
      'What “Boris” added was not signed by “ANA” (another certificate issued by “Eve”) either.',
  );
  expect(summaryOf([ana, ana])).not.toContain('certificate issued');
});

it('says after whom fields were filled in and comments added', () => {
  const filled = (...fieldsFilledLater: string[]) => ({ fieldsFilledLater });
  const many = filled(...Array.from({ length: 24 }, (_, i) => `Field ${i}`));
  expect(summaryOf([signed('Ana', many)])).toBe(
    'Filled in after “Ana” signed: 24 fields.',
  );
  const reports = [signed('Ana', filled('Place', 'Date')), signed('Marko', filled('Date'))];
  expect(summaryOf(reports)).toBe(
    'Signed in turn by “Ana” and “Marko”. ' +
      'Filled in after “Marko” signed: “Date”. Filled in after “Ana” signed: “Place”.',
  );
  expect(summaryOf([signed('Ana', { pagesCommentedLater: [4, 0] })])).toBe(
    'Comments were added on page 1 and 5 after “Ana” signed.',
  );
});

it('begins with what one has to look at', () => {
  const beside = (...lines: string[]) => ({
    fieldsFilledLater: ['Cents'],
    touchedLater: [{ ...on(1), lines }],
  });
  expect(summaryOf([signed('Ana', beside('EUR 100'))])).toMatch(
    /^Look at page 2: something new stands in or beside “EUR 100”\. Filled in/,
  );
  expect(summaryOf([signed('Ana', beside('EUR 100', '1 May'))])).toContain('100” (and 1 more).');
  expect(summaryOf([signed('Ana', beside())])).toMatch(/ stands in or beside what was there\./);
});

it('says of a changed document what to do', () => {
  expect(summaryOf([])).toMatch(/^The signature cannot be read/);
  const changed = { documentIntact: false, coveredLater: [on(0, 'Eve')] };
  expect(summaryOf([signed('Ana', changed), signed('Eve')])).toBe(
    'Changed after it was signed by “Ana”. Do not rely on it: ask “Ana” for the file as it was ' +
      'signed. On page 1, the signature of “Eve” covers or alters what was signed.',
  );
});
