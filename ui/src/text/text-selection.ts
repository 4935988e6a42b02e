// The text that is selected on the pages: there is one selection for the window, in one document.
//
// Whoever makes something of it, such as a highlighting, a redaction or a link, asks like this:
//
//   const selected = selectedText.value;              // a signal: buttons follow it
//   for (const { page, rects } of await selectedAreas(selected)) ...
//
// There is one rectangle for each line, in fractions of the displayed page (frame "visible" of
// `viewer/places.ts`). `wordsOf(selected)` are the words, `clearSelection` of the viewer ends it.
//
// A page tool that works on text as it is being selected begins that itself (text-dragging.ts):
//
//   press: async (_point, event) => {
//     if (await dragText(viewer, document, event)) highlight(selectedText.peek()!);
//   },
import { batch, computed, effect, signal } from '@preact/signals';
import { activeDocument } from '../documents/documents';
import type { OpenDocument, Page } from '../documents/open-document';
import { type Permission, whyForbidden } from '../documents/permissions';
import { whyNotChanged } from '../signatures/signed';
import { clearSelection, select } from '../viewer/page-tool';
import type { Rect } from '../viewer/places';
import { copyWords } from '../widgets/clipboard';
import { notify, refuse } from '../widgets/notices';
import { copiedText } from './copied-text';
import type { PageText, Pointed } from './page-text';
import { textOf } from './page-texts';
import type { Stretch } from './paragraph';
import { text } from './texts';

/** A place in the text of a page: the number of characters before it. */
export interface TextPlace {
  page: Page;
  place: number;
}

export interface SelectedText {
  document: OpenDocument;
  start: TextPlace;
  /** Not before `start`; at `Infinity` for the end of a page. */
  end: TextPlace;
  /** It was begun at its end: the keys move its start. */
  isBackwards: boolean;
  /** Of a table, only what belongs to its row or column from one end to the other. */
  cells?: Stretch[];
  /** The place where a search has ended: people look at it, and have not chosen it for anything. */
  isFound?: boolean;
}

const selected = signal<SelectedText | undefined>(undefined);
/** None when nothing is selected, or something else than text. */
export const selectedText = computed(() => selected.value);
/** Whether the document can take something that is made of its selected text. */
export function canUseText(permission?: Permission) {
  const document = selected.value?.document;
  return document !== undefined && document === activeDocument.value && !whyNotChanged(document, permission);
}
/** What a tool begins with that is taken up. Commands for the selection, such as copying, take any. */
export function chosenText(document: OpenDocument) {
  const now = selected.peek();
  return now?.document === document && !now.isFound ? now : undefined;
}

const indexOf = (document: OpenDocument, page: Page) =>
  document.pages.value.findIndex(({ look }) => look === page.look);

// What was selected on a page that has changed since would now be other words.
effect(() => {
  const { document, start, end } = selected.value ?? {};
  if (!document || !start || !end) return;
  if (indexOf(document, start.page) < 0 || indexOf(document, end.page) < 0) clearSelection();
});

const onPages = {
  clear: () => (selected.value = undefined),
  copy: () => copyText(selected.peek()!),
  selectAll: () => selectAllText(selected.peek()!.document),
};

/** Selects all that lies between these places. It was begun at the first of them. */
function selectText(document: OpenDocument, ...places: TextPlace[]) {
  const compare = (a: TextPlace, b: TextPlace) =>
    indexOf(document, a.page) - indexOf(document, b.page) || a.place - b.place;
  const start = places.reduce((first, place) => (compare(place, first) < 0 ? place : first));
  const end = places.reduce((last, place) => (compare(place, last) > 0 ? place : last));
  if (compare(start, end) === 0) return clearSelection();
  select(onPages);
  const isBackwards = compare(places.at(-1)!, places[0]!) < 0;
  selected.value = { document, start, end, isBackwards };
}

export function selectAsIs(selection: SelectedText) {
  select(onPages);
  selected.value = selection;
}

export interface PointedText extends Pointed {
  page: Page;
}

/** The same for who points from one place to another: in a table, people go along a row or down a column. */
export function selectBetween(document: OpenDocument, text: PageText, from: PointedText, to: PointedText) {
  const places = [from, to].flatMap(({ page, start, end }) => [start, end].map((place) => ({ page, place })));
  batch(() => {
    selectText(document, ...places);
    const now = selected.peek();
    const cells = from.page.look === to.page.look && text.between(from, to);
    if (now && cells) selected.value = { ...now, cells };
  });
}

export function selectAllText(document: OpenDocument) {
  const pages = document.pages.peek();
  const start = { page: pages[0]!, place: 0 };
  selectText(document, start, { page: pages.at(-1)!, place: Infinity });
}

/** What of the page's text is selected. Follows the order of the pages. */
export function selectedOn(selection: SelectedText, page: Page): Stretch[] {
  const index = indexOf(selection.document, page);
  const first = indexOf(selection.document, selection.start.page);
  const last = indexOf(selection.document, selection.end.page);
  if (index < first || index > last || index < 0) return [];
  if (selection.cells) return selection.cells;
  const start = index === first ? selection.start.place : 0;
  return [{ start, end: index === last ? selection.end.place : Infinity }];
}

/** So many pages are asked for side by side. */
const atOnce = 8;

/** The selected pages in order, with what is selected on each. */
async function* selectedPages(selection: SelectedText) {
  const pages = selection.document.pages.peek().flatMap((page) => {
    const stretches = selectedOn(selection, page);
    return stretches.length > 0 ? [{ page, stretches }] : [];
  });
  const coming = pages.slice(0, atOnce).map(({ page }) => textOf(selection.document, page));
  for (const [index, { page, stretches }] of pages.entries()) {
    const pageText = await coming.shift();
    const next = pages[index + atOnce];
    if (next) coming.push(textOf(selection.document, next.page));
    if (pageText) yield { page, stretches, pageText };
  }
}

export async function selectedAreas(selection: SelectedText) {
  const areas: { page: Page; rects: Rect[] }[] = [];
  for await (const { page, stretches, pageText } of selectedPages(selection)) {
    const rects = pageText.rects(...stretches);
    if (rects.length > 0) areas.push({ page, rects });
  }
  return areas;
}

/** In reading order, a line for each paragraph. */
export async function wordsOf(selection: SelectedText) {
  const parts: string[] = [];
  for await (const { stretches, pageText } of selectedPages(selection)) parts.push(copiedText(pageText, ...stretches));
  // Accents that a page draws apart from their letters are typed with them.
  return parts.filter((part) => part !== '').join('\n').normalize();
}

async function copyText(selection: SelectedText) {
  const reason = whyForbidden(selection.document, 'copy');
  if (reason) return refuse(reason);
  const begin = Date.now();
  await copyWords(wordsOf(selection));
  // People wait for a whole book before they paste it.
  if (Date.now() - begin > 1000) notify(text().isCopied);
}
