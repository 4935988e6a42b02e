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
  expect(
    signingFailure(
      'Signing failed: Crypto error: signing operation failed: Card RSA signing failed: CKR_DEVICE_ERROR',
    ),
  ).toBe(
    'Signing with the card failed: the card or its reader does not work as it should. Take the card out, insert it again, and try once more.',
  );
  expect(signingFailure('Signing failed: TSP error: no answer')).toBe(text().timestampFailed);
  expect(signingFailure('[preflight-recheck] Run it again.')).toBe('Run it again.');
});

it.each([
  ['lease (signed)', 'lease (signed 2)'],
  ['lease (signed 2)', 'lease (signed 3)'],
  ['lease (potpisan)', 'lease (potpisan 2)'],
  ['lease-signed', 'lease-signed-2'],
  ['lease_signed_2', 'lease_signed_3'],
  ['Lease Signed', 'Lease Signed 2'],
  ['lease (signed 2025)', 'lease (signed 2025) (signed)'],
  ['lease-unsigned', 'lease-unsigned (signed)'],
  ['lease', 'lease (signed)'],
])('numbers the file of a further signature: %s', (name, expected) => {
  expect(signedName(name, true)).toBe(expected);
});

it('does not take a paper that waits for its first signature for a signed one', () => {
  expect(signedName('to-be-signed', false)).toBe('to-be-signed (signed)');
});
