import { effect } from '@preact/signals';
import { activeDocument, addDocument, documents, nextOrder, showDocument } from '../documents/documents';
import { fileName, folderOf } from '../documents/file-names';
import { OpenDocument, type Place } from '../documents/open-document';
import { notify, notifyFailure } from '../widgets/notices';
import { type FileToOpen, conversions, lockedFiles, openFiles, openNewDocument, openings } from '../files/opening';
import { type MemoryRecord, readMemory, recordMemory } from './kept-pictures';
import { text } from './texts';

/** What the window keeps for the page that follows this one if it crashes. */
interface Session {
  documents: DocumentRecord[];
  activeId?: string;
  /** Files that were still being opened. */
  opening: FileToOpen[];
}

interface DocumentRecord {
  id: string;
  path: string;
  openedFrom: string;
  newName?: string;
  encrypted: boolean;
  /** Width and height of every page, one after the other. */
  pageSizes: number[];
  place: Place;
  memory?: MemoryRecord;
}

function record(document: OpenDocument): DocumentRecord {
  const { id, path, openedFrom, encrypted, pages, place, memory, newName } = document;
  return {
    id,
    path: path.value,
    openedFrom,
    newName: newName.value,
    encrypted,
    // The memory changes after them.
    pageSizes: pages.peek().flatMap(({ width, height }) => [width, height]),
    place,
    memory: memory.value && recordMemory(memory.value),
  };
}

function keep() {
  const session: Session = {
    documents: documents.value.map(record),
    activeId: activeDocument.value?.id,
    opening: [
      ...[...openings.value, ...lockedFiles.value].map(({ path, newName }) => ({ path, newName })),
      ...conversions.value.map((path) => ({ path })),
    ],
  };
  const ids = session.documents.map(({ id }) => id);
  window.orvan.keepSession(session, ids).catch(notifyFailure);
}

/**
 * Keeps the session up to date. Before a document changes it is kept at once, so that the window
 * has it before the change begins; where the reader is may wait a little.
 */
export function keepSession() {
  effect(keep);
  let waiting = 0;
  effect(() => {
    void activeDocument.value?.currentPage.value;
    clearTimeout(waiting);
    waiting = window.setTimeout(keep, 1000);
  });
}

/** Takes up the documents of a page that has crashed, with their unsaved changes. */
export async function continueSession() {
  const session = await window.orvan.formerSession<Session>();
  if (!session) return;
  // All are there before the first of them needs an answer: a request to close must find them.
  const resumed = session.documents.map(resume);
  await Promise.all(resumed);
  showDocument(documents.value.find(({ id }) => id === session.activeId));
  void openFiles(session.opening.filter(({ newName }) => !newName).map(({ path }) => path));
  for (const { path, newName } of session.opening) {
    if (!newName) continue;
    const folder = newName.includes('/') ? folderOf(newName) : undefined;
    openNewDocument(path, fileName(newName), folder).catch(notifyFailure);
  }
  if (session.documents.length > 0) notify(text().continued);
}

async function resume({ memory, place, pageSizes, path, openedFrom, newName, ...former }: DocumentRecord) {
  const sizes = Array.from({ length: pageSizes.length / 2 }, (_, page) => ({
    width: pageSizes[2 * page]!,
    height: pageSizes[2 * page + 1]!,
  }));
  const document = new OpenDocument(
    { ...former, path: openedFrom, pageSizes: sizes },
    nextOrder(),
    newName,
  );
  document.path.value = path;
  document.startAt(place);
  addDocument(document);
  if (memory) await document.resume(readMemory(memory)).catch(notifyFailure);
}
