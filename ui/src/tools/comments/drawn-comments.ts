import type { CommentItem, CommentThread } from '../../bridge/comments';
import { author } from '../../documents/author';
import type { OpenDocument } from '../../documents/open-document';
import { isComment } from '../../drawings/drawings';

/** Highlights and texts that the window still keeps: comments like those in the document. */
export function drawnComments(document: OpenDocument): CommentThread[] {
  const indices = new Map(document.pages.value.map(({ id }, index) => [id, index]));
  return document.drawings.all.value.flatMap((drawing) => {
    const { id, box, text, created } = drawing;
    const page = indices.get(drawing.page);
    if (!isComment(drawing) || page === undefined) return [];
    const root: CommentItem = {
      id: `drawn-${id}`,
      drawing: id,
      page,
      annotIndex: -1,
      kind: drawing.kind === 'highlight' ? 'highlight' : 'markup',
      rect: box,
      quads: [],
      contents: text ?? '',
      author: author.value,
      created: created === undefined ? null : new Date(created * 1000).toISOString(),
      modified: null,
      hasAppearance: true,
      color: null,
    };
    return [{ root, replies: [], resolved: false }];
  });
}
