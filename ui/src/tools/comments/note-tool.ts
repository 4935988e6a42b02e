import { activeDocument } from '../../documents/documents';
import type { OpenDocument } from '../../documents/open-document';
import { areaAt } from '../../viewer/area';
import { type PageTool, type TakenBy, activeTool, startPageTool } from '../../viewer/page-tool';
import { type PagePoint, framedRect, placeOf } from '../../viewer/places';
import { currentViewer } from '../../viewer/viewer-view';
import { attempt } from '../../widgets/notices';
import { keepKeysUntil } from '../../widgets/tasks';
import { showTool } from '../../workspace/use-tool';
import { commentsOf } from './comments';

/** Of the icon that stands for a note, in points. */
const size = { width: 20, height: 18 };

let stop = () => {};

export const stopNote = () => stop();

const noteTool: PageTool = {
  cursor: 'var(--cursor-crosshair)',
  press(point, event) {
    // The note's field may be there before the press has ended, and would lose the keys to the page.
    event.preventDefault();
    void attempt(noteTool, () => writeAt(point));
  },
  place: writeAt,
};

export const isPlacingNote = () => activeTool.value === noteTool;

/** The next click on a page says where the note goes. */
export function startNote(by: TakenBy) {
  showTool('comments');
  stop = startPageTool(noteTool, by);
  // Enter and Escape are for the page now, not for the button that was pressed.
  currentViewer.peek()?.focus();
}

function writeAt(point: PagePoint) {
  const document = activeDocument.peek()!;
  stop();
  return keepKeysUntil(document, beginNote(document, point));
}

async function beginNote(document: OpenDocument, point: PagePoint) {
  const { page } = point;
  const place = await placeOf(document, page);
  if (!place) return;
  const seen = areaAt(point, size);
  const at = framedRect(place, 'media', seen);
  await commentsOf(document).begin({ kind: 'note', page, at: [at], seen: [seen] });
}
