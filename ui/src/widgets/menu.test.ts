import { expect, test } from 'vitest';
import { withReasonsOnce } from './menu';

test('a reason does not stand above what can be chosen', () => {
  const entry = (label: string, hint?: string) => ({ label, hint, run() {} });
  const hints = (...entries: ReturnType<typeof entry>[]) =>
    withReasonsOnce(entries).map((one) => (one === 'line' ? one : 'note' in one ? one.note : one.hint));
  expect(hints(entry('a', 'signed'), entry('b', 'signed'), entry('c'))).toEqual([
    'signed',
    undefined,
    undefined,
    undefined,
  ]);
  expect(hints(entry('a'), entry('b', 'select'), entry('c', 'select'))).toEqual([
    undefined,
    'select',
    'select',
  ]);
});
