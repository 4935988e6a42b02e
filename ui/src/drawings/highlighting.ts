import { selectedAreas, selectedText } from '../text/text-selection';
import { clearSelection } from '../viewer/page-tool';
import { keepDrawings } from './drafts';
import { boxedLines, newDrawing } from './drawings';
import { lookOf } from './looks';

/** One piece for each page, however many lines there are. */
export async function highlightSelectedText() {
  const selected = selectedText.peek();
  if (!selected) return;
  const areas = await selectedAreas(selected);
  const pieces = areas.map(({ page, rects }) =>
    newDrawing({ page: page.id, kind: 'highlight', ...lookOf('highlight'), ...boxedLines(rects) }),
  );
  clearSelection();
  await keepDrawings(selected.document, pieces);
}
