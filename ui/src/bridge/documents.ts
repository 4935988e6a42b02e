import { command } from './command';
import type { AnnotationInput } from './drawings';

export interface PageSize {
  /** In PDF points, as displayed. */
  width: number;
  height: number;
}

export interface DocumentMeta {
  pageSizes: PageSize[];
}

/** What commands answer that change the pages. */
export type Changed = { meta: DocumentMeta };

export interface OpenedDocument extends DocumentMeta {
  id: string;
  path: string;
  pageCount: number;
  title: string | null;
  author: string | null;
  encrypted: boolean;
}

export interface DocumentInfo {
  title: string;
  author: string;
  subject: string;
  keywords: string;
}

export type DocumentProperties = { [Key in keyof DocumentInfo]: string | null } & {
  creator: string | null;
  producer: string | null;
  /** PDF date strings, such as D:20240131120000+01'00'. */
  creationDate: string | null;
  modDate: string | null;
  version: string;
  sizeBytes: number;
};

export const openPdf = command<[path: string, opId: string, password?: string], OpenedDocument>(
  'open_pdf',
  (path, opId, password) => ({ path, opId, password: password ?? null }),
);

export const cancelOpen = command<[opId: string], null>('cancel_open', (opId) => ({ opId }));

export const closePdf = command<[documentId: string], null>('close_pdf', (documentId) => ({
  documentId,
}));

/** Answers why the drawings are not in the file, if that is so: it has all the rest. */
export const saveDocument = command<
  [
    documentId: string,
    outputPath: string,
    meta: DocumentInfo | null,
    onlyIfUnchanged: boolean,
    drawings: AnnotationInput[],
  ],
  string | null
>('save_document', (documentId, outputPath, meta, onlyIfUnchanged, drawings) => ({
  documentId,
  outputPath,
  meta,
  onlyIfUnchanged,
  drawings,
}));

export const isDocumentDirty = command<[documentId: string], boolean>(
  'is_document_dirty',
  (documentId) => ({ documentId }),
);

export const snapshotDocument = command<[documentId: string], KeptBytes>(
  'snapshot_document',
  (documentId) => ({ documentId }),
);

export const restoreDocument = command<[documentId: string, bytes: KeptBytes], DocumentMeta>(
  'restore_document_from_bytes',
  (documentId, bytes) => ({ documentId, bytes }),
);

export const documentProperties = command<[path: string, documentId?: string], DocumentProperties>(
  'document_properties',
  (path, documentId) => ({ path, documentId: documentId ?? null }),
);

/** In bytes; null for a file that is not there. */
export const fileSizes = command<[paths: string[]], (number | null)[]>('file_sizes', (paths) => ({
  paths,
}));
