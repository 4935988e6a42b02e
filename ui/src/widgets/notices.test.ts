import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { addDocument, showDocument } from '../documents/documents';
import type { OpenDocument } from '../documents/open-document';
import { FileFailure, leaveFailuresBehind, notifyFailure, shownFailures } from './notices';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('puts away a file that did not open when people turn to another document, not before it was read', () => {
  const [first, second, third] = [1, 2, 3].map((order) => ({ id: String(order), order }) as OpenDocument);
  addDocument(first!);
  notifyFailure('not rotated');
  notifyFailure(new FileFailure('not opened', 'opening', [], true));
  const shown = () => shownFailures().map(({ failure }) => String(failure));
  addDocument(second!);
  expect(shown()).toEqual(['Error: not opened']);
  vi.advanceTimersByTime(10_000);
  expect(shown()).toEqual(['Error: not opened']);
  // Files that open one after the other, behind a dialog that shows their progress.
  addDocument(third!);
  expect(shown()).toEqual(['Error: not opened']);
  showDocument(first);
  expect(shown()).toEqual(['not rotated']);
});

it('leaves a file that did not open behind when people open others, not those of the same row', () => {
  addDocument({ id: '4', order: 4 } as OpenDocument);
  notifyFailure(new FileFailure('first', 'opening first', [], true));
  vi.advanceTimersByTime(3000);
  notifyFailure(new FileFailure('second', 'opening second', [], true));
  leaveFailuresBehind(2000);
  expect(shownFailures().map(({ about }) => about)).toEqual(['opening second']);
});
