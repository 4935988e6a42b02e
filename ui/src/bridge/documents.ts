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

/** Some bring the bytes from before the change too. */
export type ContentChanged = Changed & { undoSnapshot: KeptBytes };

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
  'path',
  'opId',
  'password',
);

export const cancelOpen = command<[opId: string], null>('cancel_open', 'opId');

export const closePdf = command<[documentId: string], null>('close_pdf', 'documentId');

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
>('save_document', 'documentId', 'outputPath', 'meta', 'onlyIfUnchanged', 'drawings');

/** Makes what the page has drawn part of the open document itself. */
export const layDrawings = command<[documentId: string, drawings: AnnotationInput[]], DocumentMeta>(
  'lay_drawings',
  'documentId',
  'drawings',
);

/** Opens another document, which has the drawings in it. Answers its id. */
export const copyWithDrawings = command<[documentId: string, drawings: AnnotationInput[]], string>(
  'copy_with_drawings',
  'documentId',
  'drawings',
);

/** Whether something else stands there now than what this document was read from or saved as. */
export const isFileReplaced = command<[documentId: string, path: string], boolean>(
  'is_file_replaced',
  'documentId',
  'path',
);

export const isDocumentDirty = command<[documentId: string], boolean>(
  'is_document_dirty',
  'documentId',
);

export const snapshotDocument = command<[documentId: string], KeptBytes>(
  'snapshot_document',
  'documentId',
);

export const restoreDocument = command<[documentId: string, bytes: KeptBytes], DocumentMeta>(
  'restore_document_from_bytes',
  'documentId',
  'bytes',
);

export const documentProperties = command<[path: string, documentId?: string], DocumentProperties>(
  'document_properties',
  'path',
  'documentId',
);

/** In bytes; null for a file that is not there. */
export const fileSizes = command<[paths: string[]], (number | null)[]>('file_sizes', 'paths');

export const isDocumentSigned = command<[documentId: string], boolean>(
  'is_document_signed',
  'documentId',
);

/** Of a damaged file: its end, and perhaps pages with it; or pages that it states to have. */
export type MissingPart = 'end' | 'pages' | 'parts';

/** What does not come along with the pages that are taken out of a file. */
export type Loss = MissingPart | 'protection' | 'signatures';

export const missingPart = command<[documentId: string], MissingPart | null>(
  'missing_part',
  'documentId',
);
