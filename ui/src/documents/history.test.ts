import { expect, it } from 'vitest';
import { History, HistoryMemory } from './history';

interface Edit {
  bytes: number;
  state: string;
}

/** A document that is one word, with a history of its former words. */
function document(memory: HistoryMemory, bytes = 10) {
  const history = new History<Edit>(memory);
  let state = 'a';
  const take = async (step: Edit) => {
    const back = { bytes, state };
    state = step.state;
    return back;
  };
  return {
    history,
    get state() {
      return state;
    },
    change(to: string) {
      history.record({ bytes, state });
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

it('frees the memory of a closed document', () => {
  const memory = new HistoryMemory(35);
  const closed = document(memory);
  for (const state of ['b', 'c', 'd']) closed.change(state);
  closed.history.close();
  const open = document(memory);
  for (const state of ['b', 'c', 'd']) open.change(state);
  expect(open.history.bytes).toBe(30);
});
