import { expect, test, vi } from 'vitest';
import { OpenDocument } from '../../documents/open-document';
import { DoubtfulWords } from './doubtful-words';

const size = { width: 400, height: 300 };
const meta = { pageSizes: [size] };

/** A document of one page, on which nobody has checked these words yet. */
async function openWith(words: string[]) {
  let refusal: string | undefined;
  let doubtful = words.map((text, index) => ({ page: 0, rect: { x: index / 10, y: 0, width: 0.1, height: 0.1 }, text }));
  const written: string[] = [];
  const commands: Record<string, (args: any) => unknown> = {
    doubtful_words: () => doubtful,
    snapshot_document: () => ({ memory: 0, release() {}, doubtful }),
    restore_document_from_bytes: ({ bytes }) => ((doubtful = bytes.doubtful), meta),
    apply_ocr_corrections({ corrections }) {
      if (refusal) throw refusal;
      written.push(...corrections.map((one: any) => (one.remove ? '-' : one.newText)));
      doubtful = doubtful.filter(({ rect }) => !corrections.some((one: any) => one.bbox.x === rect.x));
      return { meta, undoSnapshot: { release() {} } };
    },
  };
  vi.stubGlobal('window', { orvan: { invoke: async (name: string, args: unknown) => commands[name]?.(args) } });
  const document = new OpenDocument({ id: '1', path: '/a.pdf', encrypted: false, ...meta }, 1);
  const list = new DoubtfulWords(document);
  const left = () => list.all.value.map(({ text }) => text).join();
  await vi.waitFor(() => expect(left()).toBe(words.join()));
  return { document, list, left, written, refuse: (reason?: string) => (refusal = reason) };
}

test('a correction that the document does not take stays typed and unsaved', async () => {
  const { document, list, left, written, refuse } = await openWith(['rnm', '4,142.76', '|']);
  const [misread, amount, stroke] = list.all.value;
  list.type(misread!, 'room');
  list.accept(amount!);
  list.type(stroke!, ' ');
  refuse('The disk is full.');
  await document.typed.takeOverAll();
  expect(left()).toBe('rnm,4,142.76,|');
  expect(list.typed.value.size).toBe(3);
  expect(document.isUnsaved.value).toBe(true);

  refuse();
  await document.typed.takeOverAll();
  expect(written).toEqual(['room', '4,142.76', '-']);
  expect(left()).toBe('');
  expect(list.typed.value.size + Number(document.typed.areThere.value)).toBe(0);
});

test('words are doubtful as long as the pages say so', async () => {
  const { document, list, left } = await openWith(['dcg', 'fox']);
  list.accept(list.all.value[0]!);
  expect(list.left.value.length).toBe(1);
  await document.typed.takeOverAll();
  expect(left()).toBe('fox');
  await document.undo();
  await vi.waitFor(() => expect(left()).toBe('dcg,fox'));
  expect(list.left.value.length).toBe(2);
  await document.redo();
  await vi.waitFor(() => expect(left()).toBe('fox'));
});

test('whoever saves the document goes on typing', async () => {
  const { document, list, left, written } = await openWith(['dcg', 'rnm', 'fox']);
  const [first, word] = list.all.value;
  list.accept(first!);
  list.goTo(word);
  list.type(word!, 'ro');
  await document.typed.takeOverAll();
  expect(left()).toBe('rnm,fox');
  list.accept(word!);
  list.type(word!, 'room');
  list.leave();
  await vi.waitFor(() => expect(written).toEqual(['dcg', 'ro', 'room']));
  expect(left()).toBe('fox');
});
