import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { OpenDocument } from '../documents/open-document';
import { StampInWork } from './stamp-in-work';

test('undoing a stamp also takes back what was about to change it', async () => {
  const meta = { pageSizes: [{ width: 400, height: 300 }] };
  const kept = { memory: 0, release() {} };
  const invoke = async (name: string) => (name === 'restore_document_from_bytes' ? meta : kept);
  vi.stubGlobal('window', { orvan: { invoke } });
  const document = new OpenDocument({ id: '1', path: '/a.pdf', encrypted: false, ...meta }, 1);
  const choices = signal({ text: 'DRAFT' });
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
  const end = stamp.begin();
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
