import { type Signal, effect } from '@preact/signals';
import type { OpenDocument, Page } from '../../documents/open-document';
import { fieldsOf } from '../../forms/fields';
import { fillAt } from '../../forms/filling';
import type { Placement } from '../../signatures/asked-place';
import { areaAt, areaBetween } from '../../viewer/area';
import { showArea } from '../../viewer/area-frame';
import { followOnPages } from '../../viewer/dragging';
import { addPageLayer } from '../../viewer/layers';
import { startPageTool } from '../../viewer/page-tool';
import { type PagePoint, holdsPoint } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { notifyFailure } from '../../widgets/notices';
import { BoxPreview } from './box-preview';
import { freeAreaOn, freePartOn } from './free-place';
import { text } from './texts';

export type Place = Signal<Placement | undefined>;

/** In points. Below the least one its words cannot be read. */
const usual = { width: 220, height: 72 };
const smallest = 24;

/** Of the usual size: at the last one, six lines of five points still fit. */
const scales = [1, 0.9, 0.8, 0.75];

/** The usual box: where people sign on paper, or with its top left corner at a point of the page. */
export function usualBox(page: Page, corner?: Pick<PagePoint, 'x' | 'y'>, scale = 1): Placement {
  const size = { width: scale * usual.width, height: scale * usual.height };
  const usualCorner = { x: 0.92 - size.width / page.width, y: 0.92 - size.height / page.height };
  return { page, rect: areaAt({ page, ...usualCorner, ...corner }, size) };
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
    show(view) {
      if (view.document !== document) return undefined;
      const preview = new BoxPreview();
      const stopPreview = effect(() => {
        const { id, width, height } = view.page.value;
        const rect = place.value?.page.id === id ? place.value.rect : undefined;
        if (rect) preview.fit(rect.width * width, rect.height * height);
      });
      const frame = showArea(view, () => place.value, {
        label: text().box,
        content: preview.element,
        smallest,
        changed: (rect) => (place.value = { page: view.page.peek(), rect }),
      });
      return [stopPreview, frame];
    },
  });
}

/** Puts the box into a field, beside what is printed there. */
export async function putInto(document: OpenDocument, place: Place, field: Placement) {
  place.value = field;
  const rect = await freePartOn(document, field.page, field.rect);
  // Whoever has moved the box meanwhile knows better.
  if (place.value === field) place.value = { ...field, rect };
}

/** The place that the document asks to be signed at, where the point lies in one. */
function askedBox(document: OpenDocument, { page, x, y }: PagePoint): Placement | undefined {
  const fields = fieldsOf(document).onPage(page);
  const asked = fields.find(
    ({ field, rect }) => field.kind === 'signature' && field.value === null && holdsPoint(rect, x, y),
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
        else if (!isDrawn) {
          const asked = askedBox(document, start);
          if (asked) putInto(document, place, asked).catch(notifyFailure);
          // Who clicks into another field has more to fill in, and keeps the box.
          else place.value = fillAt(document, start) ? before : usualBox(start.page, start);
        }
      };
      followOnPages(currentViewer.peek()!, event, { move, end }, start.page);
    },
    ended,
  });
}
