import { expect, it } from 'vitest';
import { signedName, signingFailure } from './signing';
import { text } from './texts';

it('says in plain words what a card or a server refuses', () => {
  const refusal = 'Signing failed: CMS error: CMS builder error: signing failed: signing operation failed: ';
  const failure = (message: string, code?: string) => Object.assign(new Error(message), { code });
  expect(signingFailure(failure(`${refusal}PIN login failed: CKR_PIN_INCORRECT`, 'WrongPin'))).toBe(
    text().remedies.WrongPin,
  );
  expect(signingFailure(failure(`${refusal}Card RSA signing failed: CKR_DEVICE_ERROR`))).toBe(
    'Signing with the card failed: the card or its reader does not work as it should. Take the card out, insert it again, and try once more.',
  );
  expect(signingFailure(failure('[preflight-recheck] Run it again.'))).toBe('Run it again.');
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
