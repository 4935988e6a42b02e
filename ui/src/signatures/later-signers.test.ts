import { expect, it } from 'vitest';
import type { SignatureBox, SignatureReport } from '../bridge/signatures';
import { describeLater, laterSigners } from './later-signers';
import { text } from './texts';

const signed = (signerCommonName: string, subFilter = 'ETSI.CAdES.detached') =>
  ({ signerCommonName, subFilter, fieldName: signerCommonName }) as SignatureReport;

it('names those who signed later, and where', () => {
  const [ana, mallory, vera] = [signed('Ana'), signed('Mallory'), signed('Vera')];
  const reports = [ana, signed('Authority', 'ETSI.RFC3161'), mallory, vera];
  const boxes = [{ fieldName: 'Vera', page: 2 }, { fieldName: 'Mallory', page: 0 }] as SignatureBox[];
  expect(describeLater(laterSigners(mallory, reports), [], [])).toBe('Later also signed by Vera.');
  expect(describeLater(laterSigners(vera, reports), boxes, [])).toBe('');
  const afterAna = (...touching: string[]) =>
    describeLater(laterSigners(ana, reports), boxes, touching.map((fieldName) => ({ fieldName, page: 2 })));
  const both = 'Later also signed by Mallory and Vera, whose signatures stand on page 1 and 3';
  expect(afterAna()).toBe(`${both}.`);
  expect(afterAna('Vera')).toBe(`${both} (that of Vera over a line, faint print or words).`);
  expect(describeLater([vera], boxes, [{ fieldName: 'Vera', page: 2 }])).toBe(
    'Later also signed by Vera, whose signature stands on page 3 (over a line, faint print or words).',
  );
  expect(text().doubts.unverified(['Mallory'], false)).toBe('The name is not verified (Mallory).');
});
