import type { BookmarkNode } from './bookmarks';
import { command } from './command';
import type { DocumentMeta, Loss } from './documents';

interface CombineSource extends DocumentMeta {
  sourceId: string;
  pageCount: number;
  sizeBytes: number;
  losses: Loss[];
}

export const addCombineSource = command<CombineSource, { path: string }>('combine_add_source');

export const listCombinableFiles = command<{ path: string }[], { path: string }>('combine_list_folder');

export const combineDocuments = command<
  string | null,
  {
    request: {
      pages: { sourceId: string; pageIndex: number; rotation: number }[];
      bookmarks: BookmarkNode[];
      /** Null for a new document: then the answer is its temporary file. */
      outputPath: string | null;
    };
  }
>('combine_documents');
