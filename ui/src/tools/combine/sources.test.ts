import { expect, test } from 'vitest';
import type { BookmarkNode } from '../../bridge/bookmarks';
import { bookmarksAmong } from './sources';

test('bookmarks lead to where their pages stand now, and headings to the first below them', () => {
  const node = (title: string, page: number, ...children: BookmarkNode[]) => ({ title, page, children });
  const outline = [node('gone', 0), node('part', 1, node('gone', 1), node('chapter', 2)), node('end', 3)];
  const places = new Map([
    [3, 5],
    [2, 6],
  ]);
  expect(bookmarksAmong(outline, places)).toEqual([
    node('part', 6, node('chapter', 6)),
    node('end', 5),
  ]);
});
