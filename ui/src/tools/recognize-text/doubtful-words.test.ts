import { expect, test, vi } from 'vitest';
import { OpenDocument } from '../../documents/open-document';
import { DoubtfulWords } from './doubtful-words';

const size = { width: 400, height: 300 };
const kept = { memory: 0, release() {} };
const bbox = (x: number) => ({ x, y: 0.1, w: 0.1, h: 0.05 });

/** A window whose engine finds only the words that begin at these places. */
function openWindow(found: number[]) {
  const correct = ({ corrections }: { corrections: { bbox: { x: number } }[] }) => {
    if (!corrections.every((one) => found.includes(one.bbox.x))) throw 'Could not find the word.';
    return { meta: { pageSizes: [size] }, undoSnapshot: kept };
  };
  const invoke = async (name: string, args: never) =>
    name === 'apply_ocr_corrections' ? correct(args) : kept;
  vi.stubGlobal('window', { orvan: { invoke } });
}

test('a correction that the document does not take stays typed and unsaved', async () => {
  const found = [0.1];
  openWindow(found);
  const document = new OpenDocument({ id: '1', path: '/a.pdf', encrypted: false, pageSizes: [size] }, 1);
  const suspects = [0.1, 0.5].map((x, index) => ({
    id: String(index),
    page: 0,
    bbox: bbox(x),
    text: 'rnm',
    snippetPng: '',
  }));
  const words = new DoubtfulWords(document, suspects, () => {});
  for (const word of words.all.value) words.type(word, 'room');
  await words.takeOver();
  expect(words.all.value.map(({ text }) => text)).toEqual(['room', 'rnm']);
  expect([...words.typed.value]).toEqual([['1', 'room']]);
  expect(document.typed.areThere.value).toBe(true);

  found.push(0.5);
  await words.takeOver();
  expect(words.all.value.map(({ text }) => text)).toEqual(['room', 'room']);
  expect(document.typed.areThere.value).toBe(false);

  // The recogniser took a stroke for a word.
  words.type(words.all.value[1]!, ' ');
  await words.takeOver();
  expect(words.all.value.map(({ text }) => text)).toEqual(['room', '']);
  expect(document.typed.areThere.value).toBe(false);
});

test('on an editable page, a word that is accepted takes the place of its picture', async () => {
  const found: number[] = [];
  openWindow(found);
  const document = new OpenDocument({ id: '1', path: '/a.pdf', encrypted: false, pageSizes: [size] }, 1);
  const suspects = [{ id: '0', page: 0, bbox: bbox(0.1), text: '17,50', snippetPng: '' }];
  for (const isEditable of [false, true]) {
    const words = new DoubtfulWords(document, suspects, () => {}, isEditable);
    words.accept(words.all.value[0]!);
    expect([...words.typed.value.values()]).toEqual(isEditable ? ['17,50'] : []);
    expect(words.left.value).toEqual([]);
  }
});
