import { expect, it } from 'vitest';
import { History, HistoryMemory } from './history';

interface Edit {
  bytes: number;
  state: string;
  release(): void;
}

let held = 0;

function edit(bytes: number, state: string): Edit {
  held += bytes;
  return { bytes, state, release: () => (held -= bytes) };
}

/** A document that is one word, with a history of its former words. */
function document(memory: HistoryMemory, bytes = 10) {
  const history = new History<Edit>(memory);
  let state = 'a';
  const take = async (step: Edit) => {
    const back = edit(bytes, state);
    state = step.state;
    return back;
  };
  return {
    history,
    get state() {
      return state;
    },
    change(to: string) {
      history.record(edit(bytes, state));
      state = to;
    },
    undo: () => history.undo(take),
    redo: () => history.redo(take),
  };
}

it('goes back and forward, and forgets the way forward after a change', async () => {
  const word = document(new HistoryMemory(1000));
  word.change('b');
  word.change('c');
  await word.undo();
  await word.undo();
  await word.undo();
  expect(word.state).toBe('a');
  await word.redo();
  expect(word.state).toBe('b');
  word.change('d');
  await word.redo();
  expect(word.state).toBe('d');
  await word.undo();
  expect(word.state).toBe('b');
});

it('keeps a step that failed', async () => {
  const word = document(new HistoryMemory(1000));
  word.change('b');
  await expect(word.history.undo(() => Promise.reject(new Error('no')))).rejects.toThrow('no');
  await word.undo();
  expect(word.state).toBe('a');
});

it('stays within its memory over all documents, dropping the oldest steps', async () => {
  const memory = new HistoryMemory(35);
  const first = document(memory);
  const second = document(memory);
  for (const state of ['b', 'c', 'd']) first.change(state);
  for (const state of ['b', 'c']) second.change(state);
  expect(first.history.bytes + second.history.bytes).toBeLessThanOrEqual(35);
  await first.undo();
  await first.undo();
  expect(first.state).toBe('c');
  await second.undo();
  await second.undo();
  expect(second.state).toBe('a');
});

it('can always undo the last change, however large', async () => {
  const word = document(new HistoryMemory(35), 500);
  word.change('b');
  word.change('c');
  expect(word.history.bytes).toBe(500);
  await word.undo();
  expect(word.state).toBe('b');
});

it('frees the memory of every step that is gone', async () => {
  held = 0;
  const memory = new HistoryMemory(35);
  const closed = document(memory);
  for (const state of ['b', 'c', 'd', 'e']) closed.change(state);
  await closed.undo();
  await closed.undo();
  expect(held).toBe(closed.history.bytes);
  closed.change('f');
  expect(held).toBe(closed.history.bytes);
  closed.history.close();
  expect(held).toBe(0);
  const open = document(memory);
  for (const state of ['b', 'c', 'd']) open.change(state);
  expect(open.history.bytes).toBe(30);
});
