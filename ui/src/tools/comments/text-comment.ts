import { keepKeysUntil } from '../../widgets/tasks';
import type { PageAction } from '../tool';
import { activeDocument } from '../../documents/documents';
import { whyNotCommented } from '../../signatures/checking';
import { selectedAreas, selectedText } from '../../text/text-selection';
import { clearSelection } from '../../viewer/page-tool';
import { framedRect, placeOf } from '../../viewer/places';
import { refuse } from '../../widgets/notices';
import { showTool } from '../../workspace/use-tool';
import { commentsOf } from './comments';
import { text } from './texts';

/** Highlights the selected lines and asks for the words. */
async function commentOnText() {
  const selected = selectedText.peek()!;
  const { document } = selected;
  showTool('comments');
  const [area, ...others] = await selectedAreas(selected);
  if (others.length > 0) return refuse(text().onePage);
  const place = area && (await placeOf(document, area.page));
  if (!place) return;
  clearSelection();
  const at = area.rects.map((rect) => framedRect(place, 'media', rect));
  await commentsOf(document).begin({ kind: 'highlight', page: area.page, at, seen: area.rects });
}

export const textComment = {
  name: 'comment',
  label: () => text().onText,
  keys: ['N'],
  isEnabled: () => {
    const document = selectedText.value?.document;
    return document !== undefined && document === activeDocument.value && !whyNotCommented(document);
  },
  run: () => keepKeysUntil(activeDocument.peek()!, commentOnText()),
} satisfies PageAction;
