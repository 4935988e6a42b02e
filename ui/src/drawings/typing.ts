import { computed, signal } from '@preact/signals';
import type { OpenDocument, Page } from '../documents/open-document';
import { keepDrawings } from './drafts';
import { type Drawing, newDrawing, without } from './drawings';
import { type Look, lookOf } from './looks';
import { baselineOf, layOutText, resizedText } from './text-lines';

interface Typing {
  document: OpenDocument;
  /** As it was before, or an empty new one. */
  drawing: Drawing;
  /** It stays as wide as it is; otherwise it grows with the words, up to the edge of the page. */
  isWidthFixed: boolean;
}

const current = signal<Typing | undefined>(undefined);
/** The text on a page that people type into. */
export const typing = computed(() => current.value);

/** Names what is typed among the texts of the document. */
const fieldOf = ({ drawing }: Typing) => `drawing-${drawing.id}`;

const pageOf = ({ document, drawing }: Typing) =>
  document.pages.peek().find(({ id }) => id === drawing.page);

/** In points. */
export function widestOf({ drawing: { box, rotation = 0 }, isWidthFixed }: Typing, page: Page) {
  if (isWidthFixed) return box.width * page.width;
  // One that stands on its side has as much room as the page is high.
  return rotation % 180 ? page.height : (1 - box.x) * page.width;
}

export function typeInto(document: OpenDocument, drawing: Drawing, isWidthFixed = drawing.wrapped !== undefined) {
  finishTyping();
  current.value = { document, drawing, isWidthFixed };
}

/** Where its first line stands; or its upper corner and its width, where these were drawn. */
export function typeAt(document: OpenDocument, page: Page, x: number, y: number, width?: number) {
  const look = lookOf('text');
  const size = look.fontSize ?? 12;
  const top = width === undefined ? y - baselineOf(size) / page.height : y;
  // Its first line has room on the page, where it will also be once it is finished.
  const lowest = 1 - layOutText('', size, page.width).height / page.height;
  const box = { x, y: Math.max(Math.min(top, lowest), 0), width: width ?? 0, height: 0 };
  const drawing = newDrawing({ page: page.id, kind: 'text', box, text: '', ...look });
  typeInto(document, drawing, width !== undefined);
}

/** The document counts as changed from the first letter; saving it takes the text over. */
export function typed(words: string) {
  const now = current.peek()!;
  if (words === now.drawing.text) now.document.typed.forget(fieldOf(now));
  else follow(now, words);
}

function follow(now: Typing, words: string) {
  now.document.typed.set(fieldOf(now), words, () => keep(now, words));
}

export const wordsTyped = (now: Typing) => now.document.typed.of(fieldOf(now)) ?? now.drawing.text ?? '';

export function finishTyping() {
  const now = current.peek();
  if (!now) return;
  current.value = undefined;
  void now.document.typed.takeOver(fieldOf(now));
}

/** Of the text that is being typed. */
export function restyleTyping(look: Partial<Look>) {
  const now = current.peek()!;
  const words = wordsTyped(now);
  const restyled = { ...now, drawing: { ...now.drawing, ...look } };
  current.value = restyled;
  // Another look alone is a change as well, where there was a text before.
  if (words.trim()) follow(restyled, words);
}

async function keep(now: Typing, words: string) {
  const { document, drawing } = now;
  // Whoever saves goes on typing; a dialog that needs the text ends that.
  const goesOn = current.peek() === now && window.document.activeElement?.closest('.typed-box');
  current.value = goesOn ? { ...now, drawing: { ...drawing, text: words } } : undefined;
  const page = pageOf(now);
  if (!page) return;
  const isKnown = document.drawings.all.peek().some(({ id }) => id === drawing.id);
  const kept = words.trimEnd();
  if (kept) await keepDrawings(document, [laidOut(now, page, kept)]);
  else if (isKnown) await document.changeDrawings(without([drawing.id]));
}

function laidOut(now: Typing, page: Page, words: string): Drawing {
  const { drawing, isWidthFixed } = now;
  const widest = widestOf(now, page);
  const { width, height, wrapped } = layOutText(words, drawing.fontSize ?? 12, widest);
  const box = resizedText(drawing, page, isWidthFixed ? widest : width, height);
  return { ...drawing, text: words, wrapped, box };
}
