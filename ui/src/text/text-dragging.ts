import type { OpenDocument } from '../documents/open-document';
import { followOnPages } from '../viewer/dragging';
import type { PageView } from '../viewer/layers';
import type { PagePoint } from '../viewer/places';
import type { ThingSelection } from '../viewer/thing-selection';
import type { Viewer } from '../viewer/viewer';
import { notifyFailure } from '../widgets/notices';
import type { PageText, Pointed } from './page-text';
import { textOf } from './page-texts';
import { type PointedText, selectAsIs, selectBetween, selectedText } from './text-selection';

export type Unit = 'letter' | 'word' | 'paragraph';
const units: Unit[] = ['letter', 'word', 'paragraph'];

/** In milliseconds and pixels, from one press to the next that counts as its repetition. */
const quick = 500;
const near = 4;
let lastPress = { time: 0, x: 0, y: 0, count: 0 };

/** The second press at a place selects by words, the third by paragraphs. */
export function unitOf({ timeStamp: time, clientX: x, clientY: y }: PointerEvent) {
  const isRepeated =
    time - lastPress.time < quick && Math.hypot(x - lastPress.x, y - lastPress.y) < near;
  const count = isRepeated ? lastPress.count + 1 : 0;
  lastPress = { time, x, y, count };
  return units[Math.min(count, 2)]!;
}

function pointedAt(text: PageText, { x, y }: PagePoint, unit: Unit): Pointed {
  const { character, place } = text.nearest(x, y);
  if (unit === 'word') return { character, ...text.wordAt(character) };
  if (unit === 'paragraph') {
    const { start, end } = text.paragraphAt(character) ?? { start: 0, end: 0 };
    return { character, start, end };
  }
  if (y >= 0 && y <= 1) return { character, start: place, end: place };
  // In the gap between two pages, nothing of the lower one belongs to it.
  const end = y < 0 ? 0 : text.length;
  return { character: -1, start: end, end };
}

interface Pressed extends PointedText {
  document: OpenDocument;
}

/** Where the last selection was begun: Shift extends it from there. */
let anchor: Pressed | undefined;

/**
 * Selects text from a press of the pointer to its release. Answers whether anything is selected
 * then; Escape brings the former selection back.
 */
export async function dragText(viewer: Viewer, document: OpenDocument, event: PointerEvent) {
  const unit = unitOf(event);
  const former = selectedText.peek();
  const isExtended = event.shiftKey && anchor?.document === document;
  let last: PagePoint | undefined;

  const extendTo = async (point: PagePoint) => {
    const text = await textOf(document, point.page);
    if (!text) return;
    const here = { document, page: point.page, ...pointedAt(text, point, unit) };
    anchor ??= here;
    selectBetween(document, text, anchor, here);
  };

  const pressed = viewer.pointAt(event.clientX, event.clientY);
  if (!pressed) return false;
  if (!isExtended) anchor = undefined;
  let work = extendTo(pressed);
  const isReleased = await new Promise<boolean>((end) => {
    const move = (point: PagePoint) => {
      last = point;
      // Text that was not near takes a moment, and the pointer may have gone on.
      work = work.then(() => (last === point ? extendTo(point) : undefined));
    };
    followOnPages(viewer, event, { move, end });
  });
  await work;
  if (!isReleased && former) selectAsIs(former);
  return isReleased && selectedText.peek() !== undefined;
}

/** Words under this mark are selected like all others: only a click takes the mark itself. */
export function keepSelectable<Key>(
  mark: HTMLElement,
  { viewer, document }: PageView,
  selection: ThingSelection<Key>,
  key: Key,
) {
  mark.addEventListener('pointerdown', (event) => {
    // Once it is selected, it can be moved.
    if (event.button !== 0 || event.shiftKey || selection.keys.peek().has(key)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    viewer.focus();
    dragText(viewer, document, event).then((hasText) => hasText || selection.select([key]), notifyFailure);
  });
}
