import type { BookmarkNode } from './bookmarks';
import { command } from './command';
import type { DocumentMeta, Loss } from './documents';

interface CombineSource extends DocumentMeta {
  sourceId: string;
  pageCount: number;
  sizeBytes: number;
  kind: 'pdf' | 'image';
  name: string;
  losses: Loss[];
}

interface FolderFile {
  path: string;
  name: string;
  sizeBytes: number;
}

export const addCombineSource = command<[path: string], CombineSource>(
  'combine_add_source',
  'path',
);

export const listCombinableFiles = command<[path: string], FolderFile[]>(
  'combine_list_folder',
  'path',
);

export const combineDocuments = command<
  [
    request: {
      pages: { sourceId: string; pageIndex: number; rotation: number }[];
      bookmarks: BookmarkNode[];
      /** Null for a new document: then the answer is its temporary file. */
      outputPath: string | null;
    },
  ],
  string | null
>('combine_documents', 'request');
