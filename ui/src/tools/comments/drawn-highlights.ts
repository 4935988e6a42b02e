import type { CommentThread } from '../../bridge/comments';
import { author } from '../../documents/author';
import type { OpenDocument } from '../../documents/open-document';

/** Highlights that the window still keeps: comments like those in the document, without words yet. */
export function drawnHighlights(document: OpenDocument): CommentThread[] {
  const indices = new Map(document.pages.value.map(({ id }, index) => [id, index]));
  return document.drawings.all.value.flatMap(({ id, kind, page: pageId, box, created }) => {
    const page = indices.get(pageId);
    if (kind !== 'highlight' || page === undefined) return [];
    const root = {
      id: `drawn-${id}`,
      drawing: id,
      page,
      annotIndex: -1,
      kind,
      rect: box,
      quads: [],
      contents: '',
      author: author.value,
      created: created === undefined ? null : new Date(created * 1000).toISOString(),
      modified: null,
      hasAppearance: true,
      color: null,
    };
    return [{ root, replies: [], resolved: false }];
  });
}
