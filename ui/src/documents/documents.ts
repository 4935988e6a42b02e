import { computed, signal } from '@preact/signals';
import type { OpenDocument } from './open-document';

/** The open documents in the order of their tabs. */
export const documents = signal<readonly OpenDocument[]>([]);

const activeId = signal<string | undefined>(undefined);

/** The document on the screen; none while the start page is shown. */
export const activeDocument = computed(() =>
  documents.value.find((document) => document.id === activeId.value),
);

export function showDocument(document: OpenDocument | undefined) {
  activeId.value = document?.id;
}

let lastOrder = 0;

/** A place behind all documents asked for so far. */
export function nextOrder() {
  return ++lastOrder;
}

/**
 * Files opened together become ready in any order; their tabs stand in the order in which they were
 * asked for, and the last of them is shown. One that was made in the background never takes the
 * place of what people have turned to meanwhile.
 */
export function addDocument(document: OpenDocument, isFromBackground = false) {
  documents.value = [...documents.value, document].sort((a, b) => a.order - b.order);
  if (isFromBackground && activeDocument.value) return;
  if (document.order > (activeDocument.value?.order ?? 0)) showDocument(document);
}

/** The new one takes over the tab. */
export function replaceDocument(former: OpenDocument, document: OpenDocument) {
  const wasShown = former === activeDocument.value;
  documents.value = documents.value.map((other) => (other === former ? document : other));
  if (wasShown) showDocument(document);
}

export function removeDocument(document: OpenDocument) {
  const index = documents.value.indexOf(document);
  const rest = documents.value.filter((other) => other !== document);
  if (document === activeDocument.value) showDocument(rest[Math.min(index, rest.length - 1)]);
  documents.value = rest;
}

export function showNextDocument(step: 1 | -1) {
  const all = documents.value;
  if (all.length === 0) return;
  const index = all.indexOf(activeDocument.value!);
  showDocument(all[(index + step + all.length) % all.length]);
}
