import { beforeEach, expect, it, vi } from 'vitest';
import type { RedactArea, RedactMark, RedactSearchHit } from '../bridge/redaction';
import { newPage } from '../documents/page';
import { RedactionMarks } from './mark-changes';
import { countPlaces } from './marks';
import { placesOf } from './redact-search';

const size = { width: 400, height: 300 };
const rectAt = (x: number) => ({ x, y: 0.1, width: 0.01, height: 0.1 });

/** Answers as the program does. */
function programWith(marks: RedactMark[]) {
  let lastId = marks.length;
  const commands: Record<string, (args: { marks: RedactArea[]; markId: string }) => void> = {
    list_redact_marks: () => {},
    add_redact_marks: ({ marks: added }) =>
      added.forEach(({ page, rect }) =>
        marks.push({ id: `${++lastId}`, page, rect, owned: true }),
      ),
    delete_redact_mark: ({ markId }) => void (marks = marks.filter(({ id }) => id !== markId)),
    clear_redact_marks: () => void (marks = marks.filter(({ owned }) => !owned)),
  };
  vi.stubGlobal('window', {
    orvan: {
      invoke: async (name: string, args: never) => {
        commands[name]!(args);
        return marks.slice();
      },
    },
  });
}

beforeEach(() => vi.unstubAllGlobals());

it.each([1, 50])('takes back %i deleted marks, and leaves those of others', async (count) => {
  const foreign: RedactMark = { id: 'x', page: 0, rect: rectAt(0), owned: false };
  programWith([foreign]);
  const pages = [newPage(size), newPage(size)];
  const marks = new RedactionMarks('document');
  const places = Array.from({ length: 60 }, (_, index) => ({
    page: pages[index % 2]!.id,
    rect: rectAt(index / 100),
  }));
  const xs = () => marks.told.value!.map(({ page, rect }) => `${page} ${rect.x}`).sort();

  await marks.take({ added: places, removed: [] }, pages);
  const all = xs();
  expect(all).toHaveLength(61);
  const back = await marks.take({ added: [], removed: places.slice(0, count) }, pages);
  expect(xs()).toHaveLength(61 - count);
  expect(marks.told.value).toContain(foreign);
  await marks.take(back, pages);
  expect(xs()).toEqual(all);
});

it('counts a place over two lines once, as long as both are marked', () => {
  const page = newPage(size);
  const marks = [0.1, 0.2, 0.3].map((x) => ({ page, rect: rectAt(x) }));
  const lines = [0.1, 0.200001].map((x) => ({ page: page.id, rect: rectAt(x) }));
  expect(countPlaces(marks, [lines])).toBe(2);
  expect(countPlaces(marks.slice(1), [lines])).toBe(2);
  expect(countPlaces(marks, [])).toBe(3);
});

it('makes one entry of a place over two lines, and shows which of two equal words it is', () => {
  const hit = (id: string, segment: number, snippet: string): RedactSearchHit => ({
    page: 0,
    rect: rectAt(segment),
    snippet,
    matched: 'Ana Kos',
    id,
    segment,
    segmentCount: 2,
  });
  const snippet = '… Ana Kos told them that Ana Kos pays, as Ana Kos said';
  const [place, ...others] = placesOf([hit('a', 0, snippet), hit('b', 1, snippet)], [newPage(size)]);
  expect(others).toEqual([]);
  expect(place!.rects).toEqual([rectAt(0), rectAt(1)]);
  expect(place!.before).toBe('… Ana Kos told them that ');
});
