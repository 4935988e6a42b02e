import { expect, test, vi } from 'vitest';
import { OpenDocument, newLooks } from '../../documents/open-document';
import { Comments } from './comments';

const size = { width: 400, height: 300 };
const kept = { memory: 0, release() {} };

/** A window whose engine answers a new comment when it is told to. */
function openWindow() {
  let end = { pass() {}, fail(_reason: string) {} };
  let summary = { threads: [] as unknown[] };
  const added = { root: { id: 'a', page: 0, contents: 'Why?' }, replies: [], resolved: false };
  const commands: Record<string, () => unknown> = {
    list_markup: () => summary,
    mutate_comments: () =>
      new Promise((pass, fail) => {
        const succeed = () => {
          summary = { threads: [added] };
          pass({ meta: { pageSizes: [size] }, affectedPages: [0], summary });
        };
        end = { pass: succeed, fail };
      }),
  };
  const invoke = async (name: string) => (commands[name] ?? (() => kept))();
  vi.stubGlobal('window', { orvan: { invoke } });
  return { pass: () => end.pass(), fail: (reason: string) => end.fail(reason) };
}

test('a new note is there at once, and its words come back if it cannot be saved', async () => {
  const engine = openWindow();
  const document = new OpenDocument({ id: '1', path: '/a.pdf', encrypted: false, pageSizes: [size] }, 1);
  const comments = new Comments(document);
  await vi.waitFor(() => expect(comments.threads.value).toEqual([]));
  const [page] = document.pages.value;
  const at = [{ x: 0.5, y: 0.5, width: 0.05, height: 0.06 }];
  const shown = () => comments.threads.value?.map(({ root }) => root.contents);

  await comments.begin({ kind: 'note', page: page!, at, seen: at });
  comments.type('Why?', '');
  void comments.finish();
  expect(shown()).toEqual(['Why?']);
  expect(comments.writing.value).toBeUndefined();
  await vi.waitFor(() => {
    engine.fail('The disk is full.');
    expect(comments.writing.value).toBeDefined();
  });
  expect(shown()).toEqual([]);
  expect(comments.typed.value).toBe('Why?');

  // Nor does the next comment take their place.
  let isAnswered = false;
  void comments.begin({ kind: 'highlight', page: page!, at, seen: at }).then(() => (isAnswered = true));
  await vi.waitFor(() => {
    engine.fail('The disk is full.');
    expect(isAnswered).toBe(true);
  });
  expect([comments.draft?.kind, comments.typed.value]).toEqual(['note', 'Why?']);

  void comments.finish();
  expect(shown()).toEqual(['Why?']);
  await vi.waitFor(() => {
    engine.pass();
    expect(comments.arrived.value).toBeDefined();
  });
  expect(shown()).toEqual(['Why?']);
  expect(comments.draft).toBeUndefined();
  expect(newLooks([page!], document.pages.value)).toEqual([0]);
});
