import { expect, it } from 'vitest';
import { pageShortcuts } from '../actions/keyboard';
import { frameActions } from '../app/actions';
import './all-tools';
import { sideTabs, tools } from './tool';

const repeated = (items: string[]) => items.filter((item, index) => items.indexOf(item) !== index);

it('gives every tool and every tab a name of its own', () => {
  expect(repeated(tools().map(({ name }) => name))).toEqual([]);
  expect(repeated(sideTabs().map(({ name }) => name))).toEqual([]);
});

it('gives every key to one tool only', () => {
  const all = [...tools(), ...Object.values(frameActions), ...pageShortcuts];
  const keys = all.flatMap((one) => ('keys' in one ? (one.keys ?? []) : []));
  expect(repeated(keys.map((key) => key.toLowerCase()))).toEqual([]);
});
