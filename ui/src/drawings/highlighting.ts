import { selectedAreas, selectedText } from '../text/text-selection';
import { clearSelection } from '../viewer/page-tool';
import type { Rect } from '../viewer/places';
import { keepDrawings } from './drafts';
import { type Drawing, newDrawing } from './drawings';
import { lookOf } from './looks';

/** One piece for each page, however many lines there are. */
export async function highlightSelectedText() {
  const selected = selectedText.peek();
  if (!selected) return;
  const areas = await selectedAreas(selected);
  const pieces = areas.map(({ page, rects }) =>
    newDrawing({ page: page.id, kind: 'highlight', ...lookOf('highlight'), ...boxAround(rects) }),
  );
  clearSelection();
  await keepDrawings(selected.document, pieces);
}

function boxAround(rects: readonly Rect[]): Pick<Drawing, 'box' | 'lines'> {
  const x = Math.min(...rects.map((rect) => rect.x));
  const y = Math.min(...rects.map((rect) => rect.y));
  const width = Math.max(...rects.map((rect) => rect.x + rect.width)) - x;
  const height = Math.max(...rects.map((rect) => rect.y + rect.height)) - y;
  const lines = rects.map((rect) => ({
    x: (rect.x - x) / width,
    y: (rect.y - y) / height,
    width: rect.width / width,
    height: rect.height / height,
  }));
  return { box: { x, y, width, height }, lines };
}
