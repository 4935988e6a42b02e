import { computed, effect, untracked } from '@preact/signals';
import type { OpenDocument } from '../documents/open-document';
import { notifyFailure, withdrawFailure } from '../widgets/notices';

const field = 'stamp';

/**
 * What is seen on the pages as if it stood there counts as typed into the document: it is unsaved,
 * and saving puts it on the pages. `put` begins at once. Answers how to end it.
 */
export function countAsTyped(document: OpenDocument, isSeen: () => boolean, put: () => Promise<unknown>) {
  const { typed } = document;
  const begin = () => typed.set(field, '', save);
  async function save() {
    try {
      await put();
      withdrawFailure(countAsTyped, document);
    } catch (failure) {
      notifyFailure(failure, countAsTyped, document);
      begin();
    }
  }
  const seen = computed(isSeen);
  const stop = effect(() => {
    const counts = seen.value;
    untracked(() => (counts ? begin() : typed.forget(field)));
  });
  return () => {
    stop();
    typed.forget(field);
  };
}

/** Puts it on the pages at once; not a second time while saving does so. */
export function putOnPages(document: OpenDocument, put: () => Promise<unknown>) {
  const { typed } = document;
  return typed.of(field) === undefined ? put() : typed.takeOver(field);
}
