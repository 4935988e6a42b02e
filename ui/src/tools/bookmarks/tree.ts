import type { BookmarkNode } from '../../bridge/bookmarks';

/** A bookmark that can be told from others of the same title. */
export interface Entry {
  readonly id: number;
  readonly title: string;
  readonly page: number;
  readonly children: readonly Entry[];
}

/** Where an entry stands or is to stand: `index` among those below `parent`, or at the top. */
export interface Spot {
  parent?: number;
  index: number;
}

export interface Row extends Spot {
  entry: Entry;
  /** 0 at the top. */
  level: number;
  siblings: number;
}

let lastId = 0;

export function newEntry(title: string, page: number): Entry {
  return { id: ++lastId, title, page, children: [] };
}

/** All of them, each before those below it. */
export function* allEntries(entries: readonly Entry[]): Generator<Entry> {
  for (const entry of entries) {
    yield entry;
    yield* allEntries(entry.children);
  }
}

const keyOf = ({ title, page }: Pick<Entry, 'title' | 'page'>) => `${page} ${title}`;

/** Entries that were there before keep their numbers, so that they stay open and selected. */
export function toEntries(nodes: readonly BookmarkNode[], former: readonly Entry[]): Entry[] {
  const known = new Map<string, number[]>();
  for (const entry of allEntries(former)) {
    const ids = known.get(keyOf(entry));
    if (ids) ids.push(entry.id);
    else known.set(keyOf(entry), [entry.id]);
  }
  const convert = ({ title, page, children }: BookmarkNode): Entry => ({
    id: known.get(keyOf({ title, page }))?.shift() ?? ++lastId,
    title,
    page,
    children: children.map(convert),
  });
  return nodes.map(convert);
}

export function toNodes(entries: readonly Entry[]): BookmarkNode[] {
  return entries.map(({ title, page, children }) => ({ title, page, children: toNodes(children) }));
}

/** What is seen when only these entries show what is below them. */
export function rowsOf(entries: readonly Entry[], open: ReadonlySet<number>): Row[] {
  const rows: Row[] = [];
  const add = (siblings: readonly Entry[], level: number, parent?: number) => {
    for (const [index, entry] of siblings.entries()) {
      rows.push({ entry, level, parent, index, siblings: siblings.length });
      if (open.has(entry.id)) add(entry.children, level + 1, entry.id);
    }
  };
  add(entries, 0);
  return rows;
}

function find(entries: readonly Entry[], id: number | undefined) {
  for (const entry of allEntries(entries)) if (entry.id === id) return entry;
  return undefined;
}

function changeChildren(
  entries: readonly Entry[],
  parent: number | undefined,
  change: (children: readonly Entry[]) => readonly Entry[],
): readonly Entry[] {
  if (parent === undefined) return change(entries);
  return entries.map((entry) => ({
    ...entry,
    children:
      entry.id === parent ? change(entry.children) : changeChildren(entry.children, parent, change),
  }));
}

export function rename(entries: readonly Entry[], id: number, title: string): readonly Entry[] {
  return entries.map((entry) => ({
    ...entry,
    title: entry.id === id ? title : entry.title,
    children: rename(entry.children, id, title),
  }));
}

/** With all that is below it. */
export function remove(entries: readonly Entry[], id: number): readonly Entry[] {
  return entries
    .filter((entry) => entry.id !== id)
    .map((entry) => ({ ...entry, children: remove(entry.children, id) }));
}

export function insert(entries: readonly Entry[], entry: Entry, { parent, index }: Spot) {
  return changeChildren(entries, parent, (children) => children.toSpliced(index, 0, entry));
}

/** `spot` is counted as long as the entry is in its old place. None if it would stand below itself. */
export function move(entries: readonly Entry[], { entry, parent, index }: Row, spot: Spot) {
  if (entry.id === spot.parent || find(entry.children, spot.parent)) return undefined;
  const isBehind = parent === spot.parent && index < spot.index;
  const target = { parent: spot.parent, index: spot.index - (isBehind ? 1 : 0) };
  if (parent === target.parent && index === target.index) return undefined;
  return insert(remove(entries, entry.id), entry, target);
}

/**
 * Where an arrow key moves an entry: past a neighbour, below the one before it, or out from under
 * the one above it.
 */
export function spotBeside(rows: readonly Row[], row: Row, key: string): Spot | undefined {
  const { parent, index, siblings } = row;
  const above = rows.find(({ entry }) => entry.id === parent);
  const before = rows.find((other) => other.parent === parent && other.index === index - 1);
  switch (key) {
    case 'ArrowUp':
      return index > 0 ? { parent, index: index - 1 } : undefined;
    case 'ArrowDown':
      return index + 1 < siblings ? { parent, index: index + 2 } : undefined;
    case 'ArrowRight':
      return before && { parent: before.entry.id, index: before.entry.children.length };
    case 'ArrowLeft':
      return above && { parent: above.parent, index: above.index + 1 };
    default:
      return undefined;
  }
}

/** The first entry of the last page with one that the reader has reached. */
export function entryOfPage(rows: readonly Row[], page: number) {
  let found: Entry | undefined;
  for (const { entry } of rows)
    if (entry.page <= page && (!found || entry.page > found.page)) found = entry;
  return found?.id;
}
