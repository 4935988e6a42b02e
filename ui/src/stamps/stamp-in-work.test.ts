import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { OpenDocument } from '../documents/open-document';
import { StampInWork } from './stamp-in-work';

function stampIn(texts: { text: string }) {
  const meta = { pageSizes: [{ width: 400, height: 300 }] };
  const kept = { memory: 0, release() {} };
  const invoke = async (name: string) => (name === 'restore_document_from_bytes' ? meta : kept);
  vi.stubGlobal('window', { orvan: { invoke } });
  const document = new OpenDocument({ id: '1', path: '/a.pdf', encrypted: false, ...meta }, 1);
  const choices = signal(texts);
  const put: string[] = [];
  const stamp = new StampInWork(document, {
    choices,
    hasContent: () => true,
    problem: () => undefined,
    write(inPlaceOf) {
      const run = async () => {
        put.push(choices.peek().text);
        return { meta };
      };
      return document.change(run, (pages) => pages, undefined, { inPlaceOf });
    },
    written() {},
    ended() {},
  });
  return { document, choices, put, stamp, end: stamp.begin() };
}

test('undoing a stamp also takes back what was about to change it', async () => {
  const { document, choices, put, stamp, end } = stampIn({ text: 'DRAFT' });
  await stamp.put();

  choices.value = { text: 'DRAFTS' };
  void document.undo();
  await stamp.put();
  expect(put).toEqual(['DRAFT']);
  expect(document.canUndo.value).toBe(false);

  choices.value = { text: 'FINAL' };
  await stamp.put();
  expect(put).toEqual(['DRAFT', 'FINAL']);
  end();
});

test('what was typed is put on the pages when the panel is left, unless it was given up', async () => {
  for (const isGivenUp of [false, true]) {
    const { document, put, stamp, end } = stampIn({ text: 'DRAFT' });
    if (isGivenUp) stamp.giveUp();
    end();
    await document.work;
    expect(put).toEqual(isGivenUp ? [] : ['DRAFT']);
    await vi.waitFor(() => expect(document.typed.areThere.value).toBe(false));
  }
});
