import { activeDocument } from '../documents/documents';
import type { Page } from '../documents/open-document';
import { whyForbidden } from '../documents/permissions';
import { dragText } from '../text/text-dragging';
import type { PictureFile } from '../files/picture-file';
import { fillAt } from '../forms/filling';
import { textOf } from '../text/page-texts';
import { chosenText, selectedAreas, selectedText } from '../text/text-selection';
import { areaBetween, clamp, moveArea } from '../viewer/area';
import { followOnPages } from '../viewer/dragging';
import {
  type PageTool,
  type TakenBy,
  activeTool,
  clearSelection,
  pointer,
  startPageTool,
} from '../viewer/page-tool';
import { type PagePoint, type Rect, holdsPoint, wholePage } from '../viewer/places';
import { currentViewer } from '../viewer/viewer-view';
import { attempt, refuse } from '../widgets/notices';
import { showTool } from '../workspace/use-tool';
import { openToolPanel } from '../workspace/places';
import { keepDrawings, showDrafts } from './drafts';
import { drawingSelection } from './drawing-selection';
import { type Drawing, type DrawingKind, boxedLines, boxedPoints, newDrawing } from './drawings';
import { lineEnd } from './line-frame';
import { lookOf } from './looks';
import { smooth } from './pen';
import { typeAt } from './typing';

type DrawnKind = Exclude<DrawingKind, 'image'>;
type Places = Pick<Drawing, 'box' | 'points'>;

/** What comes out when the pointer goes from one point to another. */
type Shape = (start: PagePoint, to: PagePoint, isExact: boolean) => Places;

/** With equal sides if that is asked for, and on the page. */
function boxBetween(start: PagePoint, to: PagePoint, isSquare: boolean): Rect {
  if (!isSquare) return areaBetween(start, to);
  const { width, height } = start.page;
  const [right, down] = [(to.x - start.x) * width, (to.y - start.y) * height];
  const room = Math.min(
    (right < 0 ? start.x : 1 - start.x) * width,
    (down < 0 ? start.y : 1 - start.y) * height,
  );
  const side = Math.min(Math.max(Math.abs(right), Math.abs(down)), room);
  const end = {
    x: start.x + (Math.sign(right || 1) * side) / width,
    y: start.y + (Math.sign(down || 1) * side) / height,
  };
  return areaBetween(start, end);
}

const boxed: Shape = (start, to, isExact) => ({ box: boxBetween(start, to, isExact) });

/** In points, as wide as the tip of a marker: a drag along a line would leave a hair. */
const leastHighlight = 10;

const highlighted: Shape = (start, to, isExact) => {
  const box = boxBetween(start, to, isExact);
  const { page } = start;
  const width = Math.max(box.width, Math.min(leastHighlight / page.width, 1));
  const height = Math.max(box.height, Math.min(leastHighlight / page.height, 1));
  return { box: moveArea({ ...box, width, height }, (box.width - width) / 2, (box.height - height) / 2) };
};

const line: Shape = (start, to, isExact) => {
  const from = [start.x, start.y] as const;
  return boxedPoints([...from, ...lineEnd(from, to, start.page, isExact)]);
};

function newPiece(kind: DrawnKind, page: Page, places: Places) {
  return newDrawing({ page: page.id, kind, ...lookOf(kind), ...places });
}

/** Follows the pointer with a drawing, and answers it when the button is released. */
function drag(kind: DrawnKind, shape: Shape, start: PagePoint, event: PointerEvent) {
  return new Promise<Drawing | undefined>((resolve) => {
    let drawing = newPiece(kind, start.page, shape(start, start, false));
    const move = (point: PagePoint, { shiftKey }: PointerEvent) => {
      drawing = { ...drawing, ...shape(start, point, shiftKey) };
      showDrafts([drawing]);
    };
    const end = (isReleased: boolean, hasMoved: boolean) => {
      showDrafts([]);
      resolve(isReleased && hasMoved ? drawing : undefined);
    };
    followOnPages(currentViewer.peek()!, event, { move, end }, start.page);
  });
}

async function drawShape(kind: DrawnKind, shape: Shape, start: PagePoint, event: PointerEvent) {
  const document = activeDocument.peek()!;
  const drawing = await drag(kind, shape, start, event);
  if (drawing) await keepDrawings(document, [drawing]);
  else fillAt(document, start);
}

/** A mere click makes a dot. */
function drawWithPen(start: PagePoint, event: PointerEvent) {
  const document = activeDocument.peek()!;
  const points = [clamp(start.x, 0, 1), clamp(start.y, 0, 1)];
  let drawing = newPiece('ink', start.page, boxedPoints([...points, ...points]));
  const move = ({ x, y }: PagePoint) => {
    points.push(clamp(x, 0, 1), clamp(y, 0, 1));
    drawing = { ...drawing, ...boxedPoints(points) };
    showDrafts([drawing]);
  };
  const end = (isReleased: boolean) => {
    showDrafts([]);
    const drawn = points.length > 2 ? smooth(points, start.page) : [...points, ...points];
    if (isReleased) void keepDrawings(document, [{ ...drawing, ...boxedPoints(drawn) }]);
  };
  followOnPages(currentViewer.peek()!, event, { move, end }, start.page);
}

async function drawHighlight(start: PagePoint, event: PointerEvent) {
  const document = activeDocument.peek()!;
  let isReleased = false;
  window.addEventListener('pointerup', () => (isReleased = true), { once: true, capture: true });
  const text = await textOf(document, start.page);
  if (isReleased) return void fillAt(document, start);
  if (!text?.isNear(start.x, start.y)) return drawShape('highlight', highlighted, start, event);
  if (await dragText(currentViewer.peek()!, document, event)) await highlightSelectedText();
  else fillAt(document, start);
}

/** A click begins a text, or leads into the form field there; dragging says how wide it is. */
async function drawText(start: PagePoint, event: PointerEvent) {
  const document = activeDocument.peek()!;
  const drawn = await drag('rectangle', boxed, start, event);
  if (!drawn && fillAt(document, start)) return;
  const { x, y, width } = drawn?.box ?? { x: start.x, y: start.y, width: undefined };
  typeAt(document, start.page, Math.max(x, 0), Math.max(y, 0), width);
}

/** Waits for the place where it is to stand. */
let signature: PictureFile | undefined;

async function placeSignature(at: PagePoint) {
  endDrawing();
  (await import('./pictures')).place('signature', signature!, at);
}

type Press = (start: PagePoint, event: PointerEvent) => unknown;

function toolFor(press: Press, cursor = 'var(--cursor-crosshair)'): PageTool {
  return {
    cursor,
    press(start, event) {
      // Otherwise the web view selects what lies around.
      event.preventDefault();
      currentViewer.peek()!.focus();
      if (holdsPoint(wholePage, start.x, start.y)) void attempt(toolFor, () => press(start, event));
    },
    place: drawInMiddle,
  };
}

const shapeTool = (kind: DrawnKind, shape: Shape) =>
  toolFor((start, event) => drawShape(kind, shape, start, event));

const tools: Record<DrawnKind, PageTool> = {
  highlight: toolFor(drawHighlight, 'var(--cursor-text)'),
  rectangle: shapeTool('rectangle', boxed),
  ellipse: shapeTool('ellipse', boxed),
  line: shapeTool('line', line),
  ink: toolFor(drawWithPen),
  text: toolFor(drawText, 'var(--cursor-text)'),
  signature: toolFor(placeSignature),
};

/** The kind that is being drawn; none with the pointer. */
export const usedKind = () =>
  (Object.keys(tools) as DrawnKind[]).find((kind) => tools[kind] === activeTool.value);

export function endDrawing() {
  if (usedKind()) startPageTool(pointer);
}

/** Takes the tool up, or puts it down if it is in use. */
export async function useDrawingTool(kind: DrawingKind, by: TakenBy) {
  const document = activeDocument.peek()!;
  const reason = whyForbidden(document, 'annotate');
  if (reason) return refuse(reason);
  const selected = by === 'letter' ? selectedText.peek() : chosenText(document);
  if (kind === 'highlight' && selected?.document === document) return highlightSelectedText();
  if (openToolPanel.peek() !== 'comments') showTool('comments');
  if (usedKind() === kind) return endDrawing();
  if (kind === 'image') {
    endDrawing();
    return (await import('./pictures')).placePicture();
  }
  if (kind === 'signature') {
    signature = await (await import('./signature-dialog')).askForSignature();
    if (!signature || activeDocument.peek() !== document) return;
  }
  startPageTool(tools[kind], by);
  currentViewer.peek()?.focus();
}

/** To be moved and resized with the keys. */
function drawInMiddle(middle: PagePoint) {
  const kind = usedKind()!;
  const document = activeDocument.peek()!;
  const { page } = middle;
  endDrawing();
  if (kind === 'signature') return placeSignature(middle);
  if (kind === 'text') return typeAt(document, page, middle.x, middle.y);
  const to = { page, x: middle.x + 120 / page.width, y: middle.y + 60 / page.height };
  const places = kind === 'line' || kind === 'ink' ? line(middle, to, false) : boxed(middle, to, false);
  const drawing = newPiece(kind, page, places);
  void keepDrawings(document, [drawing]);
  drawingSelection.select([drawing.id]);
}

/** One piece for each page, however many lines there are. */
async function highlightSelectedText() {
  const selected = selectedText.peek();
  if (!selected) return;
  const areas = await selectedAreas(selected);
  const pieces = areas.map(({ page, rects }) =>
    newDrawing({ page: page.id, kind: 'highlight', ...lookOf('highlight'), ...boxedLines(rects) }),
  );
  clearSelection();
  await keepDrawings(selected.document, pieces);
}
