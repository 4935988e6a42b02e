import { expect, it } from 'vitest';
import type { BookmarkNode } from '../../bridge/bookmarks';
import { type Entry, type Spot, allEntries, move, rowsOf, toEntries, toNodes } from './tree';

const node = (title: string, ...children: BookmarkNode[]) => ({ title, page: 0, children });
const nodes = [node('a', node('b'), node('c', node('d'))), node('e')];

const everything = (entries: readonly Entry[]) =>
  new Set([...allEntries(entries)].map(({ id }) => id));
const outline = (entries: readonly Entry[]) =>
  rowsOf(entries, everything(entries)).map(({ entry, level }) => '-'.repeat(level) + entry.title);

function spotIn(entries: readonly Entry[], parent: string | undefined, index: number): Spot {
  return { parent: [...allEntries(entries)].find(({ title }) => title === parent)?.id, index };
}

it.each([
  ['b', 'a', 2, 'a -c --d -b e'],
  ['e', undefined, 0, 'e a -b -c --d'],
  ['c', undefined, 1, 'a -b c -d e'],
  ['e', 'b', 0, 'a -b --e -c --d'],
  ['a', 'd', 0, undefined],
  ['a', 'a', 0, undefined],
  ['b', 'a', 1, undefined],
])('moves %s below %s to place %i', (title, parent, index, expected) => {
  const entries = toEntries(nodes, []);
  const row = rowsOf(entries, everything(entries)).find(({ entry }) => entry.title === title)!;
  const moved = move(entries, row, spotIn(entries, parent, index));
  expect(moved && outline(moved).join(' ')).toBe(expected);
});

it('recognises the entries that were there before', () => {
  const entries = toEntries(nodes, []);
  const again = toEntries([node('e', node('new')), ...nodes.slice(0, 1)], entries);
  const idOf = (all: readonly Entry[], title: string) =>
    [...allEntries(all)].find((entry) => entry.title === title)!.id;
  expect('abcde'.split('').map((title) => idOf(again, title))).toEqual(
    'abcde'.split('').map((title) => idOf(entries, title)),
  );
  expect(everything(again).size).toBe(6);
  expect(toNodes(entries)).toEqual(nodes);
});
