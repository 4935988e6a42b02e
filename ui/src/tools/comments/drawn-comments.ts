import type { CommentItem, CommentThread } from '../../bridge/comments';
import { author } from '../../documents/author';
import type { OpenDocument } from '../../documents/open-document';
import { isComment } from '../../drawings/drawings';
import { newItem } from './unsaved';

/** Highlights and texts that the window still keeps: comments like those in the document. */
export function drawnComments(document: OpenDocument): CommentThread[] {
  const indices = new Map(document.pages.value.map(({ id }, index) => [id, index]));
  return document.drawings.all.value.flatMap((drawing) => {
    const { id, box, text, created } = drawing;
    const page = indices.get(drawing.page);
    if (!isComment(drawing) || page === undefined) return [];
    const root: CommentItem = {
      ...newItem(page, box, text ?? '', author.value),
      id: `drawn-${id}`,
      drawing: id,
      kind: drawing.kind === 'highlight' ? 'highlight' : 'markup',
      created: created === undefined ? null : new Date(created * 1000).toISOString(),
    };
    return [{ root, replies: [], resolved: false }];
  });
}
