import { selectedAreas, selectedText } from '../text/text-selection';
import { clearSelection } from '../viewer/page-tool';
import { type Rect, around } from '../viewer/places';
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
  const box = around(rects);
  const { x, y, width, height } = box;
  const lines = rects.map((rect) => ({
    x: (rect.x - x) / width,
    y: (rect.y - y) / height,
    width: rect.width / width,
    height: rect.height / height,
  }));
  return { box, lines };
}
