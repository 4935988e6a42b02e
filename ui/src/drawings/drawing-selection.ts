import { signal } from '@preact/signals';
import { activeDocument } from '../documents/documents';
import type { OpenDocument, Page } from '../documents/open-document';
import { moveArea } from '../viewer/area';
import { AreaFrame, type AreaFrameOptions } from '../viewer/area-frame';
import type { PageView } from '../viewer/layers';
import { clearSelection } from '../viewer/page-tool';
import type { Rect } from '../viewer/places';
import { type Thing, type ThingFrame, ThingSelection } from '../viewer/thing-selection';
import { showTool } from '../workspace/use-tool';
import { keepDrawings, showDrafts, shownOn } from './drafts';
import { type Drawing, boxedPoints, newDrawing, pointsOnPage, without } from './drawings';
import { type Ends, LineFrame } from './line-frame';
import { layOutText, resizedText } from './text-lines';
import { nameOf } from './looks';
import { typeInto } from './typing';

interface Shown {
  drawing: Drawing;
  page: Page;
}

function shownDrawings(): Shown[] {
  const document = activeDocument.value;
  return (document?.pages.value ?? []).flatMap((page) =>
    shownOn(document!, page).map((drawing) => ({ drawing, page })),
  );
}

function shownOf(ids: readonly number[]) {
  const wanted = new Set(ids);
  return shownDrawings().filter(({ drawing }) => wanted.has(drawing.id));
}

const drawingOf = (id: number) => shownOf([id])[0]?.drawing;

/** The drawing in another place, where its text may need other lines. */
function placed(drawing: Drawing, page: Page, box: Rect): Drawing {
  const { kind, fontSize = 12 } = drawing;
  const isNarrower = kind === 'text' && Math.abs(box.width - drawing.box.width) * page.width > 0.01;
  if (!isNarrower) return { ...drawing, box };
  const width = box.width * page.width;
  const { height, wrapped } = layOutText(drawing.text ?? '', fontSize, width);
  return { ...drawing, wrapped, box: resizedText({ ...drawing, box }, page, width, height) };
}

function change(drawings: readonly Drawing[], isDone: boolean, name?: string) {
  if (isDone) void keepDrawings(activeDocument.peek()!, drawings, name);
  else showDrafts(drawings);
}

function place(things: readonly Thing<number>[], isDone: boolean) {
  const shown = new Map(shownOf(things.map(({ key }) => key)).map((one) => [one.drawing.id, one]));
  const moved = things.flatMap(({ key, page, rect }) => {
    const one = shown.get(key);
    return one ? placed(one.drawing, page, rect) : [];
  });
  change(moved, isDone, 'place');
}

const sides = [
  { x: -1, y: 0 },
  { x: 1, y: 0 },
] as const;

function frameFor(view: PageView, thing: Thing<number>): ThingFrame<number> {
  const { key, rect } = thing;
  const drawing = drawingOf(key)!;
  if (drawing.kind === 'line') {
    const ends = () => pointsOnPage(drawingOf(key)!) as unknown as Ends;
    const changed = (now: Ends, isDone: boolean) =>
      change([{ ...drawingOf(key)!, ...boxedPoints(now) }], isDone, 'place');
    const frame = new LineFrame(view, ends(), labelOf(key), changed);
    return { element: frame.element, follow: () => frame.follow(ends()) };
  }
  const options: AreaFrameOptions = {
    label: labelOf(key),
    isHollow: true,
    changed: (area, isDone) => place([{ key, page: view.page.peek(), rect: area }], isDone),
    opened: () => open(key),
  };
  if (drawing.picture) {
    options.keepsShape = true;
    options.turned = (angle, isDone) => change([{ ...drawingOf(key)!, rotation: angle }], isDone, 'turn');
  }
  // A text is as high as its lines.
  if (drawing.kind === 'text') options.handles = sides;
  const frame = new AreaFrame(view, rect, options);
  const follow = ({ rect: area, angle = 0 }: Thing<number>) => {
    frame.area = area;
    frame.angle = angle;
  };
  follow(thing);
  return { element: frame.element, follow };
}

function labelOf(id: number) {
  const drawing = drawingOf(id);
  return drawing ? nameOf(drawing) : '';
}

function open(id: number) {
  const drawing = drawingOf(id);
  if (drawing?.kind !== 'text') return showTool('comments');
  // Its frame would be in the way.
  clearSelection();
  typeInto(activeDocument.peek()!, drawing);
}

function remove(ids: readonly number[]) {
  return activeDocument.peek()!.changeDrawings(without(ids));
}

/** What Ctrl+C took; it can be put on the pages of other documents too. */
const copied = signal<readonly Shown[]>([]);
/** In points: a copy on the same page does not hide what it was made from. */
const aside = 10;

function copy(ids: readonly number[]) {
  copied.value = shownOf(ids);
}

/** In its own size, wherever the page allows it. */
function copyOn({ drawing, page: from }: Shown, page: Page, steps: number): Drawing {
  const width = (drawing.box.width * from.width) / page.width;
  const height = (drawing.box.height * from.height) / page.height;
  const x = (drawing.box.x * from.width + steps * aside) / page.width;
  const y = (drawing.box.y * from.height + steps * aside) / page.height;
  const box = moveArea({ x: 0, y: 0, width, height }, x, y);
  return newDrawing({ ...drawing, page: page.id, box });
}

function add(document: OpenDocument, copies: readonly Drawing[]) {
  void keepDrawings(document, copies);
  drawingSelection.select(copies.map(({ id }) => id));
}

function duplicate(ids: readonly number[]) {
  add(activeDocument.peek()!, shownOf(ids).map((one) => copyOn(one, one.page, 1)));
}

function paste() {
  const document = activeDocument.peek()!;
  const page = document.pages.peek()[document.currentPage.peek()]!;
  const places = new Set(document.drawings.on(page).map(({ box }) => `${box.x} ${box.y}`));
  const isFree = (copies: Drawing[]) => !copies.some(({ box }) => places.has(`${box.x} ${box.y}`));
  const most = 20;
  for (let steps = 0; ; steps++) {
    const copies = copied.peek().map((one) => copyOn(one, page, steps));
    if (isFree(copies) || steps === most) return add(document, copies);
  }
}

export const pasteCommand = {
  get paste() {
    return copied.value.length > 0 ? paste : undefined;
  },
};

export const drawingSelection = new ThingSelection<number>({
  all: () =>
    shownDrawings().map(({ drawing: { id, box, rotation }, page }) => ({
      key: id,
      page,
      rect: box,
      angle: rotation,
    })),
  label: labelOf,
  frame: frameFor,
  place,
  open,
  delete: remove,
  copy,
  cut(ids) {
    copy(ids);
    return remove(ids);
  },
  duplicate,
});

/** Those that are selected, as they were before they are dragged. */
export function selectedDrawings(document: OpenDocument) {
  const keys = drawingSelection.keys.value;
  return keys.size === 0 ? [] : document.drawings.all.value.filter(({ id }) => keys.has(id));
}
