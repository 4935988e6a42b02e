import type { Size } from './boxes';
import { command, documentCommand } from './command';
import type { AnnotationInput } from './drawings';

export interface DocumentMeta {
  /** In points, as displayed. */
  pageSizes: Size[];
}

/** What commands answer that change the pages. */
export type Changed = { meta: DocumentMeta };

/** Some bring the bytes from before the change too. */
export type ContentChanged = Changed & { undoSnapshot: KeptBytes };

export interface OpenedDocument extends DocumentMeta {
  id: string;
  path: string;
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

export const openPdf = command<OpenedDocument, { path: string; opId: string; password?: string }>('open_pdf');

export const cancelOpen = command<null, { opId: string }>('cancel_open');

export const closePdf = documentCommand<null>('close_pdf');

/** Answers why the drawings are not in the file, if that is so: it has all the rest. */
export const saveDocument = documentCommand<
  string | null,
  { outputPath: string; meta: DocumentInfo | null; onlyIfUnchanged: boolean; drawings: AnnotationInput[] }
>('save_document');

/** Makes what the page has drawn part of the open document itself. */
export const layDrawings = documentCommand<DocumentMeta, { drawings: AnnotationInput[] }>('lay_drawings');

/** Opens another document, which has the drawings in it. Answers its id. */
export const copyWithDrawings = documentCommand<string, { drawings: AnnotationInput[] }>(
  'copy_with_drawings',
);

/** Whether something else stands there now than what this document was read from or saved as. */
export const isFileReplaced = documentCommand<boolean, { path: string }>('is_file_replaced');

export const isDocumentDirty = documentCommand<boolean>('is_document_dirty');

export const snapshotDocument = documentCommand<KeptBytes>('snapshot_document');

export const restoreDocument = documentCommand<DocumentMeta, { bytes: KeptBytes }>(
  'restore_document_from_bytes',
);

export const documentProperties = command<DocumentProperties, { path: string; documentId?: string }>(
  'document_properties',
);

/** In bytes; null for a file that is not there. */
export const fileSizes = command<(number | null)[], { paths: string[] }>('file_sizes');

export const isDocumentSigned = documentCommand<boolean>('is_document_signed');

/** Of a damaged file: its end, and perhaps pages with it; or pages that it states to have. */
export type MissingPart = 'end' | 'pages' | 'parts';

/** What does not come along with the pages that are taken out of a file. */
export type Loss = MissingPart | 'protection' | 'signatures';

export const missingPart = documentCommand<MissingPart | null>('missing_part');
