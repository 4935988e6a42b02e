import { expect, it } from 'vitest';
import type { SignatureReport } from '../bridge/signatures';
import { laterPagesOf } from './judgement';
import { laterSigners, nameOf } from './later-signers';
import { text } from './texts';

const signed = (signerCommonName: string, subFilter = 'ETSI.CAdES.detached') =>
  ({ signerCommonName, subFilter, fieldName: signerCommonName }) as SignatureReport;

it('names those who signed later', () => {
  const [ana, mallory, vera] = [signed('Ana'), signed('Mallory'), signed('Vera')];
  const reports = [ana, signed('Authority', 'ETSI.RFC3161'), mallory, vera];
  const namesAfter = (report: SignatureReport) => laterSigners(report, reports).map(nameOf);
  expect(namesAfter(vera)).toEqual([]);
  expect(namesAfter(ana)).toEqual(['“Mallory”', '“Vera”']);
  expect(text().alsoSigned(namesAfter(mallory))).toBe('Later also signed by “Vera”.');
  expect(text().doubts.unverified(['Mallory'], false)).toBe('The name is not verified (Mallory).');
});

it('names the words that something new could be read with', () => {
  const later = (...touchedLater: SignatureReport['touchedLater']) =>
    text().lookAt(laterPagesOf([{ pagesCommentedLater: [0], touchedLater } as unknown as SignatureReport]));
  expect(later()).toBe('Comments were added on page 1.');
  expect(
    later({ page: 2, fieldName: 'a', lines: ['EUR 750'] }, { page: 3, fieldName: 'b', lines: [] }),
  ).toBe(
    'Comments were added on page 1. On page 3, something new stands in or beside “EUR 750”. ' +
      'On page 4, something new touches a line or a drawing that was there.',
  );
});
