import { expect, it } from 'vitest';
import type { SignatureReport } from '../bridge/signatures';
import { signersWith, worstFinding } from './judgement';

const sound = {
  signerCommonName: 'Ana',
  validity: 'valid',
  documentIntact: true,
  coversWholeDocument: true,
  subFilter: 'ETSI.CAdES.detached',
} as SignatureReport;
const changed = { ...sound, documentIntact: false, coversWholeDocument: false };
const broken = { ...sound, validity: 'invalidDigest', documentIntact: false } as SignatureReport;
const unclear = { ...sound, validity: 'unknown', documentIntact: false } as SignatureReport;
const timestamp = { ...sound, signerCommonName: 'Authority', subFilter: 'ETSI.RFC3161' };

it('lets the worst signature speak for the document', () => {
  expect(worstFinding([sound, sound])).toBe('unchanged');
  expect(worstFinding([sound, unclear])).toBe('unclear');
  expect(worstFinding([changed, sound, unclear])).toBe('changed');
  expect(worstFinding([sound, broken, changed])).toBe('broken');
  expect(worstFinding([])).toBe('unclear');
});

it('names people before authorities, each once', () => {
  expect(signersWith('unchanged', [sound, timestamp, sound, broken])).toEqual(['Ana']);
  expect(signersWith('unchanged', [timestamp])).toEqual(['Authority']);
});
