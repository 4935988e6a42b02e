import { expect, test, vi } from 'vitest';
import { readMemory, recordMemory } from '../app/kept-pictures';
import { changeWithDrawings, withDrawings } from '../drawings/annotated';
import { newDrawing, put } from '../drawings/drawings';
import { typedSelection } from '../pages/pages-field';
import { DrawingsNotSaved, OpenDocument, newPage } from './open-document';

const size = { width: 400, height: 300 };
const meta = { pageSizes: [size, size] };
const kept = { memory: 0, release() {} };

/** A window whose engine notes what it is asked for. */
function openWindow(answers: Record<string, () => unknown> = {}) {
  const asked: string[] = [];
  const answer = (name: string, otherwise?: unknown) => async () => {
    asked.push(name);
    return answers[name] ? answers[name]() : otherwise;
  };
  const orvan = {
    invoke: (name: string) => answer(name, name === 'copy_with_drawings' ? 'copy' : kept)(),
    keepBytes: answer('keep', kept),
    readBytes: answer('read', 'AAAA'),
  };
  vi.stubGlobal('window', { orvan });
  const file = { id: '1', path: '/a.pdf', encrypted: false, ...meta };
  return { asked, document: new OpenDocument(file, 1), reopen: () => new OpenDocument(file, 2) };
}

const picture = { base64: 'AAAA', width: 1, height: 1 };

function drawOn(document: OpenDocument, page = 0) {
  const drawing = newDrawing({
    page: document.pages.value[page]!.id,
    kind: 'image',
    box: { x: 0, y: 0, width: 0.5, height: 0.5 },
    color: { r: 0, g: 0, b: 0 },
    opacity: 1,
    strokeWidth: 1,
    picture,
  });
  return document.changeDrawings(put(drawing));
}

test.each([
  { isTaken: true, wasLeft: false },
  { isTaken: false, wasLeft: false },
  { isTaken: true, wasLeft: true },
  { isTaken: false, wasLeft: true },
])('saving answers whether typed text is in the file: %o', async ({ isTaken, wasLeft }) => {
  const { document } = openWindow({ save_document: () => null });
  document.typed.set('other', 'a', async () => {});
  document.typed.set('field', 'b', () => drawOn(document).then(() => isTaken));
  if (wasLeft) void document.typed.takeOver('field');
  expect(await document.save('/a.pdf')).toBe(isTaken);
});

test('drawings that could not be written count as unsaved', async () => {
  let isBroken = true;
  const { document } = openWindow({
    save_document: () => (isBroken ? 'The picture is broken.' : null),
  });
  await drawOn(document);
  await expect(document.save('/b.pdf')).rejects.toEqual(new DrawingsNotSaved('The picture is broken.'));
  expect(document.isUnsaved.value).toBe(true);
  await document.undo();
  expect(document.isUnsaved.value).toBe(true);
  await document.redo();
  isBroken = false;
  await document.save('/b.pdf');
  expect(document.isUnsaved.value).toBe(false);
});

test('files are made from a copy that is closed afterwards', async () => {
  const { document, asked } = openWindow();
  expect(await withDrawings(document, async (id) => id)).toBe('1');
  await drawOn(document);
  await expect(withDrawings(document, (id) => Promise.reject(id))).rejects.toBe('copy');
  expect(asked).toEqual(['copy_with_drawings', 'close_pdf']);
});

test('files that are made have what is being typed', async () => {
  const { document } = openWindow();
  let onPages = '';
  document.typed.set('stamp', 'Draft', async (typed) => void (onPages = typed));
  expect(await withDrawings(document, async () => onPages)).toBe('Draft');
  document.typed.set('time', '25:70', async () => false);
  await expect(withDrawings(document, async () => 'signed')).rejects.toThrow('not in the document yet');
});

test('one step back makes drawings of what became part of the document', async () => {
  const { document } = openWindow({ restore_document_from_bytes: () => meta });
  await drawOn(document, 1);
  const [first, second] = document.pages.value;
  await changeWithDrawings(
    document,
    async () => ({ meta }),
    (pages) => pages,
  );
  expect(document.drawings.all.value).toEqual([]);
  expect(document.pages.value.map(({ look }) => look === first!.look)).toEqual([true, false]);
  await document.undo();
  expect(document.drawings.on(second!)).toHaveLength(1);
});

test('another page of the window goes on with drawings and their former pages', async () => {
  const { document, reopen } = openWindow({ restore_document_from_bytes: () => meta });
  await drawOn(document, 1);
  await document.change(
    async () => ({ meta: { pageSizes: [size] } }),
    (pages) => pages.slice(0, 1),
  );
  recordMemory(document.memory.value!);
  await vi.waitFor(() =>
    expect(recordMemory(document.memory.value!).pictures[0]!.bytes).not.toBe(picture.base64),
  );
  const text = JSON.stringify(recordMemory(document.memory.value!));
  const session = JSON.parse(text, (_, value) => (value?.memory === 0 ? kept : value));

  const next = reopen();
  void next.resume(readMemory(session));
  // A request to close asks, and what is done meanwhile follows.
  expect(next.isUnsaved.value).toBe(true);
  await next.undo();
  expect(next.drawings.on(next.pages.value[1]!)).toMatchObject([{ picture }]);
});

test('a change that the former page did not live to finish is taken back for good', async () => {
  const { document, reopen } = openWindow({ restore_document_from_bytes: () => meta });
  await drawOn(document);
  void document.change(
    () => new Promise<never>(() => {}),
    (pages) => pages,
  );
  await vi.waitFor(() => expect(document.memory.value!.isChanging).toBe(true));

  const next = reopen();
  await next.resume(document.memory.value!);
  expect(next.drawings.on(next.pages.value[0]!)).toHaveLength(1);
  // Forward would lead to changed pages with the drawings as they lay on the former ones.
  expect(next.canRedo.value).toBe(false);
  await next.undo();
  expect(next.drawings.all.value).toEqual([]);
});

test('a change in place of the last one leaves it as it was where it fails', async () => {
  const { asked, document } = openWindow({ restore_document_from_bytes: () => meta });
  const change = (run: () => Promise<{ meta: typeof meta }>) =>
    document.change(run, (pages) => pages, undefined, { inPlaceOf: () => first });
  let first: number | undefined;
  await change(async () => ({ meta }));
  first = document.state;
  await expect(change(() => Promise.reject('too large'))).rejects.toBe('too large');
  expect(document.state).toBe(first);
  expect(asked.filter((name) => name === 'restore_document_from_bytes')).toHaveLength(2);

  await change(async () => ({ meta }));
  await document.undo();
  expect(document.canUndo.value).toBe(false);
});

test('a change counts until it is undone, whatever comes after it', async () => {
  const { document } = openWindow();
  await drawOn(document);
  const change = document.state;
  const steps: [step: () => Promise<unknown>, counts: boolean][] = [
    [async () => {}, true],
    [() => drawOn(document), true],
    [() => document.undo(), true],
    [() => document.undo(), false],
    [() => document.redo(), true],
    [() => document.redo(), true],
    [() => document.undo().then(() => document.undo()), false],
    [() => drawOn(document), false],
  ];
  for (const [step, counts] of steps) {
    await step();
    expect(document.keeps(change)).toBe(counts);
  }
});

test('what is put on pages is meant for all of them unless people have selected some', async () => {
  const { document } = openWindow();
  const ids = document.pages.value.map(({ id }) => id);
  document.pages.value = [...document.pages.value, newPage(size)];
  document.selectResults(ids);
  expect(typedSelection(document)).toBe('');
  await document.change(async () => ({ meta: { pageSizes: [size, size, size] } }), (pages) => pages);
  expect(typedSelection(document)).toBe('');
  document.selection.value = new Set(ids);
  expect(typedSelection(document)).toBe('1–2');
});
