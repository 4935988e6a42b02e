import { expect, it } from 'vitest';
import type { SignatureReport } from '../bridge/signatures';
import { asChanged, findingOf, signaturesWith, signerOf, worstDoubt, worstFinding } from './judgement';

const sound = {
  signerCommonName: 'Ana',
  validity: 'valid',
  documentIntact: true,
  coversWholeDocument: true,
  subFilter: 'ETSI.CAdES.detached',
  message: '',
  laterAdditions: [] as SignatureReport['laterAdditions'],
  laterPlaces: [] as SignatureReport['laterPlaces'],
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

it('tells of fields that were filled in later', () => {
  const laterAdditions = [{ kind: 'comment' }, { kind: 'field' }] as SignatureReport['laterAdditions'];
  const filled = { ...sound, laterAdditions };
  expect(worstFinding([filled, sound])).toBe('filled');
  expect(worstFinding([filled, unclear])).toBe('unclear');
});

it('takes nothing from a signature for a later time-stamp that cannot be checked', () => {
  expect(worstFinding([sound, { ...timestamp, validity: 'unknown' }])).toBe('unchanged');
  expect(worstFinding([{ ...timestamp, validity: 'unknown' }])).toBe('unclear');
  expect(worstFinding([sound, { ...timestamp, documentIntact: false }])).toBe('changed');
});

it('calls no signature unchanged under what the user has drawn', () => {
  const qualified = { ...sound, qualifiedStatus: 'qualified' } as SignatureReport;
  expect(findingOf(asChanged(qualified))).toBe('changed');
  expect(asChanged(qualified).qualifiedStatus).toBe('notQualified');
  expect(findingOf(asChanged(broken))).toBe('broken');
});

it('tells the worst that is known of a certificate', () => {
  const verified = { ...sound, trusted: true };
  const expired = { ...sound, certificateFlaw: 'expired' } as SignatureReport;
  expect(worstDoubt([verified, timestamp])).toBeUndefined();
  expect(worstDoubt([timestamp])).toBe('unverified');
  expect(worstDoubt([sound, expired, verified])).toBe('expired');
  expect(worstDoubt([expired, { ...verified, revocationStatus: 'revoked' }])).toBe('revoked');
});

it('names people before authorities, each once', () => {
  const names = (reports: SignatureReport[]) => signaturesWith('unchanged', reports).map(signerOf);
  expect(names([sound, timestamp, sound, broken])).toEqual(['Ana']);
  expect(names([timestamp])).toEqual(['Authority']);
});
