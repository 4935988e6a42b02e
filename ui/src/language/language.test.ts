import { describe, expect, it } from 'vitest';

localStorage.setItem('language', 'sr');
const { serbianCount, formatBytes } = await import('./language');

describe('Serbian', () => {
  it.each([
    [1, '1 strana'],
    [3, '3 strane'],
    [5, '5 strana'],
    [11, '11 strana'],
    [12, '12 strana'],
    [21, '21 strana'],
    [22, '22 strane'],
    [111, '111 strana'],
  ])('counts %i', (count, expected) => {
    expect(serbianCount(count, 'strana', 'strane', 'strana')).toBe(expected);
  });
});

it.each([
  [0, '0 B'],
  [999, '999 B'],
  [1000, '1 kB'],
  [12_345_678, '12,3 MB'],
])('writes %i bytes as %s', (bytes, expected) => {
  expect(formatBytes(bytes)).toBe(expected);
});
