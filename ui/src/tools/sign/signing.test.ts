import { expect, it } from 'vitest';
import { signedName, signingFailure } from './signing';
import { text } from './texts';

it('says in plain words what a card or a server refuses', () => {
  const card = (mark: string) => `Signing failed: [${mark}] PIN login failed: CKR_PIN_INCORRECT`;
  expect(signingFailure(card('pin-incorrect'))).toBe(text().wrongPin);
  expect(signingFailure(card('pin-final-try'))).toBe(text().lastTry);
  expect(signingFailure(card('pin-locked'))).toBe(text().isLocked);
  expect(signingFailure('Signing failed: PIN login failed: CKR_PIN_LEN_RANGE')).toBe(text().pinDoesNotFit);
  expect(signingFailure('Signing failed: Card RSA signing failed: CKR_DEVICE_REMOVED')).toBe(
    text().cardIsGone,
  );
  expect(signingFailure('Signing failed: TSP error: no answer')).toBe(text().timestampFailed);
  expect(signingFailure('[preflight-recheck] Run it again.')).toBe('Run it again.');
});

it('numbers the files of further signatures', () => {
  expect(['lease', 'lease (signed)', 'lease (signed 2)', 'lease (signed 2025)'].map(signedName)).toEqual([
    'lease (signed)',
    'lease (signed 2)',
    'lease (signed 3)',
    'lease (signed 2025) (signed)',
  ]);
});
