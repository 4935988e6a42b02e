import { type Signal, effect } from '@preact/signals';
import type { OpenDocument, Page } from '../../documents/open-document';
import { fieldsOf } from '../../forms/fields';
import type { Placement } from '../../signatures/asked-place';
import { areaBetween, moveArea } from '../../viewer/area';
import { AreaFrame } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import { type PageView, addPageLayer } from '../../viewer/layers';
import { startPageTool } from '../../viewer/page-tool';
import type { PagePoint } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { BoxPreview } from './box-preview';
import { freeAreaOn } from './free-place';
import { text } from './texts';

export type Place = Signal<Placement | undefined>;

/** In points. Below the least one its words cannot be read. */
const usual = { width: 220, height: 72 };
const smallest = 24;

/** Of the usual size: at the last one, six lines of five points still fit. */
const scales = [1, 0.9, 0.8, 0.75];

/** The usual box: where people sign on paper, or with its top left corner at a point of the page. */
export function usualBox(page: Page, corner?: Pick<PagePoint, 'x' | 'y'>, scale = 1): Placement {
  const width = Math.min((scale * usual.width) / page.width, 1);
  const height = Math.min((scale * usual.height) / page.height, 1);
  const { x, y } = corner ?? { x: 0.92 - width, y: 0.92 - height };
  return { page, rect: moveArea({ x: 0, y: 0, width, height }, x, y) };
}

/**
 * The box where it covers nothing of the page, somewhat smaller if need be; none where there is no
 * such place.
 */
export async function freeBox(document: OpenDocument, page: Page): Promise<Placement | undefined> {
  const sizes = scales.map((scale) => usualBox(page, undefined, scale).rect);
  const rect = await freeAreaOn(document, page, sizes);
  return rect && { page, rect };
}

/** Shows the box on the pages of the document. */
export function showBox(document: OpenDocument, place: Place) {
  return addPageLayer({
    kind: 'tool',
    show: (view) => {
      let remove: (() => void) | undefined;
      const stop = effect(() => {
        const isHere = view.document === document && place.value?.page.id === view.page.value.id;
        if (isHere) remove ??= showOn(view, place);
        else remove = void remove?.();
      });
      return () => {
        stop();
        remove?.();
      };
    },
  });
}

function showOn(view: PageView, place: Place) {
  const frame = new AreaFrame(view, place.peek()!.rect, {
    label: text().box,
    smallest,
    changed: (rect) => (place.value = { page: view.page.peek(), rect }),
  });
  const preview = new BoxPreview();
  frame.element.append(preview.element);
  const follow = effect(() => {
    if (place.value) frame.area = place.value.rect;
    const { width, height } = view.page.peek();
    preview.fit(frame.area.width * width, frame.area.height * height);
  });
  view.above.append(frame.element);
  return () => {
    follow();
    frame.element.remove();
  };
}

/** The place that the document asks to be signed at, where the point lies in one. */
function askedBox(document: OpenDocument, { page, x, y }: PagePoint): Placement | undefined {
  const fields = fieldsOf(document).onPage(page);
  const asked = fields.find(
    ({ field, rect }) =>
      field.kind === 'signature' &&
      field.value === null &&
      x >= rect.x &&
      x <= rect.x + rect.width &&
      y >= rect.y &&
      y <= rect.y + rect.height,
  );
  return asked && { page, rect: asked.rect };
}

/** A drag on a page draws the box, a click puts the usual one there; Escape drops it. */
export function drawBoxes(document: OpenDocument, place: Place, ended: () => void) {
  return startPageTool({
    cursor: 'var(--cursor-crosshair)',
    press(start, event) {
      const before = place.peek();
      const least = { width: smallest / start.page.width, height: smallest / start.page.height };
      let isDrawn = false;
      const move = (point: PagePoint) => {
        isDrawn = true;
        place.value = { page: start.page, rect: areaBetween(start, point, least) };
      };
      const end = (isReleased: boolean) => {
        if (!isReleased) place.value = before;
        else if (!isDrawn) place.value = askedBox(document, start) ?? usualBox(start.page, start);
      };
      followOnPages(currentViewer.peek()!, event, { move, end }, start.page);
    },
    ended,
  });
}
