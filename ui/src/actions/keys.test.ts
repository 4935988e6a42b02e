import { expect, it } from 'vitest';
import { type Focus, combinationOf, isForWindow, keepsKeys } from './keys';

/** Who gets the keys while a text field, a list or something else has the focus. */
it.each<[keys: string, ...keptBy: Focus[]]>([
  ['h', 'text', 'list'],
  ['shift+h', 'text', 'list'],
  ['delete', 'text', 'list'],
  ['arrowdown', 'text', 'list'],
  ['shift+arrowdown', 'text', 'list'],
  ['pagedown', 'text', 'list'],
  ['ctrl+a', 'text', 'list'],
  ['ctrl+d', 'text', 'list'],
  ['ctrl+z', 'text'],
  ['ctrl+shift+z', 'text'],
  ['ctrl+s'],
  ['ctrl+shift+s'],
  ['ctrl+f'],
  ['f3'],
  ['shift+f3'],
  ['escape'],
])('%s is kept by %s %s', (keys, ...keptBy) => {
  const focuses: Focus[] = ['text', 'list', 'other'];
  expect(focuses.filter((focus) => keepsKeys(focus, keys))).toEqual(keptBy);
});

it('leaves the web view what it does well', () => {
  expect(['arrowdown', 'ctrl+c', 'ctrl+p'].filter(isForWindow)).toEqual(['ctrl+p']);
});

it('knows the letters of the Cyrillic keyboard', () => {
  const pressed = { code: 'KeyS', ctrlKey: true, altKey: false, shiftKey: true };
  expect(combinationOf({ ...pressed, key: 'С' })).toBe('ctrl+shift+s');
  expect(combinationOf({ ...pressed, key: 'Enter' })).toBe('ctrl+shift+enter');
});
