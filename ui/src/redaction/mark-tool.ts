import { signal } from '@preact/signals';
import { redactWordAt } from '../bridge/redaction';
import type { OpenDocument, Page } from '../documents/open-document';
import { fieldsOf } from '../forms/fields';
import type { PageText } from '../text/page-text';
import { textOf } from '../text/page-texts';
import { dragText, unitOf } from '../text/text-dragging';
import { type SelectedText, chosenText, selectBetween, selectedAreas, selectedText } from '../text/text-selection';
import { areaBetween } from '../viewer/area';
import { areaInMiddle, showArea } from '../viewer/area-frame';
import { followOnPages } from '../viewer/dragging';
import type { PageLayer } from '../viewer/layers';
import { clearSelection, select, startPageTool } from '../viewer/page-tool';
import { type PagePoint, type Rect, holdsPoint, wholePage } from '../viewer/places';
import { currentViewer } from '../viewer/viewer-view';
import { attempt } from '../widgets/notices';
import { marksOf } from './marks';
import { text } from './texts';

/** In points; a smaller frame was no more than a click. */
const smallest = 3;
/** In points; a lower one was drawn along a line, and is meant for what stands there. */
const flat = 6;
/** Of a frame that is not drawn but put on the page, in points. */
const usual = { width: 160, height: 24 };

/** An area that is being drawn, or was put on the page to be moved and resized. */
const draft = signal<{ page: Page; rect: Rect } | undefined>(undefined);
const draftSelection = { clear: () => (draft.value = undefined) };

function showDraft(page: Page, rect: Rect) {
  select(draftSelection);
  draft.value = { page, rect };
}

/** What is left of a word that is blacked out in part can be guessed. */
async function inWholeWords(selected: SelectedText): Promise<SelectedText> {
  const { document, start, end, cells } = selected;
  const [first, last] = await Promise.all([start, end].map(({ page }) => textOf(document, page)));
  if (!first || !last) return selected;
  return {
    ...selected,
    start: { ...start, place: first.inWholeWords({ start: start.place, end: Infinity }).start },
    end: { ...end, place: last.inWholeWords({ start: 0, end: end.place }).end },
    cells: cells?.map((cell) => first.inWholeWords(cell)),
  };
}

/** One mark for each line. */
export async function markSelectedText(selected = selectedText.peek()) {
  if (!selected) return;
  const areas = await selectedAreas(await inWholeWords(selected));
  clearSelection();
  await marksOf(selected.document).add(
    areas.flatMap(({ page, rects }) => rects.map((rect) => ({ page: page.id, rect }))),
  );
}

export async function markDraft(document: OpenDocument) {
  const drawn = draft.peek();
  if (!drawn) return;
  clearSelection();
  await marksOf(document).add([{ page: drawn.page.id, rect: drawn.rect }]);
}

/** `markLine` marks what stands along a line that was drawn; answers false where nothing does. */
function drawArea(
  document: OpenDocument,
  start: PagePoint,
  event: PointerEvent,
  markLine?: (end: PagePoint) => boolean,
) {
  const { page } = start;
  let last = start;
  clearSelection();
  const move = (point: PagePoint) => showDraft(page, areaBetween(start, (last = point)));
  const end = (isReleased: boolean) => {
    const { width = 0, height = 0 } = draft.peek()?.rect ?? {};
    const isWide = width * page.width >= smallest;
    const isLine = isWide && height * page.height < flat;
    if (isReleased && isLine && markLine?.(last)) return;
    if (isReleased && isWide && height * page.height >= smallest) {
      void attempt(markDraft, () => markDraft(document));
    } else clearSelection();
  };
  followOnPages(currentViewer.peek()!, event, { move, end }, page);
}

const fieldAt = (document: OpenDocument, { page, x, y }: PagePoint) =>
  fieldsOf(document)
    .onPage(page)
    .find(({ rect }) => holdsPoint(rect, x, y));

/** Beside text or over a field: people begin a little before the first letter. */
function markBeside(document: OpenDocument, start: PagePoint, event: PointerEvent, pageText?: PageText) {
  const { page } = start;
  const field = fieldAt(document, start);
  const markField = () => {
    clearSelection();
    void attempt(markDraft, () => marksOf(document).add([{ page: page.id, rect: field!.rect }]));
    return true;
  };
  if (unitOf(event) !== 'letter' && field) return void markField();
  drawArea(document, start, event, (end) => {
    if (field) return markField();
    if (!pageText?.isNear(start.x, start.y)) return false;
    const pointed = ({ x, y }: PagePoint) => {
      const { character, place } = pageText.nearest(x, y);
      return { page, character, start: place, end: place };
    };
    selectBetween(document, pageText, pointed(start), pointed(end));
    void attempt(markSelectedText, markSelectedText);
    return true;
  });
}

/** Over text its lines are marked, with a double click a word; elsewhere, or with Alt, an area. */
async function press(document: OpenDocument, start: PagePoint, event: PointerEvent) {
  if (event.altKey) return drawArea(document, start, event);
  let released: PointerEvent | undefined;
  window.addEventListener('pointerup', (end) => (released = end), { once: true, capture: true });
  const pageText = await textOf(document, start.page);
  if (released) return;
  // An answer goes with its field.
  if (!pageText?.isAt(start.x, start.y) || fieldAt(document, start))
    return markBeside(document, start, event, pageText);
  if (!(await dragText(currentViewer.peek()!, document, event))) return;
  const { clientX = 0, clientY = 0 } = released ?? {};
  const hasMoved = Math.hypot(clientX - event.clientX, clientY - event.clientY) > 3;
  await (hasMoved ? markSelectedText() : markWord(document, start));
}

/** The program knows what goes with a word that cannot be taken out alone. */
async function markWord(document: OpenDocument, { page, x, y }: PagePoint) {
  const rect = await redactWordAt(document.id, { page: document.indexOf(page), x, y });
  if (!rect) return markSelectedText();
  clearSelection();
  await marksOf(document).add([{ page: page.id, rect }]);
}

/** What people have selected is marked at once: whoever selects words first means these. Answers how to end it. */
export function startMarking(document: OpenDocument, ended: () => void) {
  const chosen = chosenText(document);
  const layer: PageLayer = {
    kind: 'tool',
    show: (view) =>
      view.document === document
        ? showArea(view, () => draft.value, {
            label: text().newArea,
            className: 'redaction-draft',
            smallest,
            changed: (rect) => (draft.value = { page: view.page.peek(), rect }),
            opened: () => void attempt(markDraft, () => markDraft(document)),
          })
        : undefined,
  };
  const stop = startPageTool({
    cursor: 'var(--cursor-crosshair)',
    layer,
    answers: ['marks', 'tool'],
    press(start, event) {
      // Otherwise the web view selects what lies around.
      event.preventDefault();
      currentViewer.peek()!.focus();
      const isOnPage = holdsPoint(wholePage, start.x, start.y);
      if (isOnPage) void attempt(startMarking, () => press(document, start, event));
      else clearSelection();
    },
    selectAll: () => {
      const page = document.pages.peek()[document.currentPage.peek()];
      if (page) marksOf(document).selection.selectAllOn(page);
    },
    ended,
  });
  if (chosen) void attempt(markSelectedText, () => markSelectedText(chosen));
  return stop;
}

/** For those who use no pointer: arrows move the frame from there, Enter marks it. */
export function putFrameInMiddle() {
  const middle = areaInMiddle(currentViewer.peek()!, usual);
  if (!middle) return;
  showDraft(middle.page, middle.rect);
  document.querySelector<HTMLElement>('.area-frame.redaction-draft')?.focus({ preventScroll: true });
}

/** There while an area waits to be marked. */
export const hasDraft = () => draft.value !== undefined;
