// The commands that the page uses, with the types of their arguments and answers.

import type { PointBox, Rect } from './boxes';

export interface PageSize {
  /** In PDF points, as displayed. */
  width: number;
  height: number;
}

export interface DocumentMeta {
  pageSizes: PageSize[];
}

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

export interface CombineSource extends DocumentMeta {
  sourceId: string;
  pageCount: number;
  sizeBytes: number;
  kind: 'pdf' | 'image';
  name: string;
}

export interface FolderFile {
  path: string;
  name: string;
  sizeBytes: number;
}

export interface BookmarkNode {
  title: string;
  page: number;
  children: BookmarkNode[];
}

/** Fractions of the page's media box from its top-left corner, before the page is rotated. */
export interface PageCrop {
  index: number;
  /** Left, bottom, right and top in points. */
  rectPts: PointBox;
  /** How far the page is turned clockwise for display, in degrees. */
  rotation: number;
}

export type ImageFormat = 'png' | 'jpg' | 'tiff';

export type SplitMode =
  | { kind: 'everyN'; value: number }
  | { kind: 'ranges'; value: [start: number, end: number][] };

export interface CompressRequest {
  inputPath?: string;
  documentId?: string;
  password?: string;
  outputPath: string;
  level: 'light' | 'medium' | 'strong';
}

export interface CompressResult {
  originalSize: number;
  compressedSize: number;
  imagesRecompressed: number;
  fontsReduced: number;
}

export interface Permissions {
  print: boolean;
  copy: boolean;
  modify: boolean;
  annotate: boolean;
  fillForms: boolean;
  assemble: boolean;
}

export interface Progress {
  done: number;
  total: number;
}

type Changed = { meta: DocumentMeta };

function command<Arguments extends unknown[], Answer>(
  name: string,
  toObject: (...values: Arguments) => Record<string, unknown>,
) {
  return (...values: Arguments) => window.orvan.invoke<Answer>(name, toObject(...values));
}

export const takeLaunchFiles = command<[], string[]>('take_launch_files', () => ({}));

export const pdfDefaultStatus = command<[], { isDefault: boolean }>('pdf_default_status', () => ({}));
export const setDefaultPdfHandler = command<[], { outcome: string }>(
  'set_default_pdf_handler',
  () => ({}),
);

export const openPdf = command<[path: string, opId: string, password?: string], OpenedDocument>(
  'open_pdf',
  (path, opId, password) => ({ path, opId, password: password ?? null }),
);
export const cancelOpen = command<[opId: string], null>('cancel_open', (opId) => ({ opId }));
export const closePdf = command<[documentId: string], null>('close_pdf', (documentId) => ({
  documentId,
}));
export const saveDocument = command<
  [documentId: string, outputPath: string, meta: DocumentInfo | null],
  null
>('save_document', (documentId, outputPath, meta) => ({ documentId, outputPath, meta }));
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
export const documentProperties = command<[path: string], DocumentProperties>(
  'document_properties',
  (path) => ({ path }),
);
/** In bytes; null for a file that is not there. */
export const fileSizes = command<[paths: string[]], (number | null)[]>('file_sizes', (paths) => ({
  paths,
}));
export const exportText = command<[documentId: string, outputPath: string], null>(
  'export_document_text',
  (documentId, outputPath) => ({ documentId, outputPath }),
);
export const exportImages = command<
  [
    documentId: string,
    indices: number[],
    format: ImageFormat,
    dpi: number,
    outputDir: string,
    baseName: string,
  ],
  string[]
>('export_pages_to_image', (documentId, indices, format, dpi, outputDir, baseName) => ({
  documentId,
  indices,
  format,
  dpi,
  outputDir,
  baseName,
}));

export const rotatePages = command<
  [documentId: string, indices: number[], delta: number],
  Changed
>('rotate_pages', (documentId, indices, delta) => ({ documentId, indices, delta }));
export const deletePages = command<[documentId: string, indices: number[]], Changed>(
  'delete_pages',
  (documentId, indices) => ({ documentId, indices }),
);
export const movePages = command<[documentId: string, newOrder: number[]], Changed>(
  'move_pages',
  (documentId, newOrder) => ({ documentId, newOrder }),
);
export const duplicatePages = command<
  [documentId: string, indices: number[]],
  Changed & { insertedIndices: number[] }
>('duplicate_pages', (documentId, indices) => ({ documentId, indices }));
export const insertBlankPage = command<
  [documentId: string, atIndex: number, widthPts: number, heightPts: number],
  Changed
>('insert_blank_page', (documentId, atIndex, widthPts, heightPts) => ({
  documentId,
  atIndex,
  widthPts,
  heightPts,
}));
export const insertPagesFromFile = command<
  [documentId: string, atIndex: number, path: string],
  Changed & { insertedCount: number }
>('insert_pages_from_file', (documentId, atIndex, path) => ({ documentId, atIndex, path }));
export const replacePages = command<
  [documentId: string, start: number, count: number, path: string],
  Changed & { insertedCount: number }
>('replace_pages', (documentId, start, count, path) => ({ documentId, start, count, path }));
export const cropPages = command<
  [documentId: string, indices: number[], rect: Rect],
  Changed & { previous: PageCrop[] }
>('crop_pages', (documentId, indices, rect) => ({ documentId, indices, rect }));
export const restoreCrops = command<[documentId: string, crops: PageCrop[]], Changed>(
  'restore_crops',
  (documentId, crops) => ({ documentId, crops }),
);
export const extractPages = command<
  [documentId: string, indices: number[], outputPath: string],
  null
>('extract_pages', (documentId, indices, outputPath) => ({ documentId, indices, outputPath }));
export const splitDocument = command<
  [documentId: string, mode: SplitMode, outputDir: string, baseName: string],
  string[]
>('split_document', (documentId, mode, outputDir, baseName) => ({
  documentId,
  mode,
  outputDir,
  baseName,
}));

export const addCombineSource = command<[path: string], CombineSource>(
  'combine_add_source',
  (path) => ({ path }),
);
export const listCombinableFiles = command<[path: string], FolderFile[]>(
  'combine_list_folder',
  (path) => ({ path }),
);
export const combineDocuments = command<
  [
    request: {
      pages: { sourceId: string; pageIndex: number; rotation: number }[];
      bookmarks: BookmarkNode[];
      outputPath: string;
    },
  ],
  null
>('combine_documents', (request) => ({ request }));
export const compressDocument = command<
  [request: CompressRequest, onProgress: (progress: Progress) => void],
  CompressResult
>('compress_document', (request, onProgress) => ({
  request,
  onProgress: window.orvan.channel(onProgress),
}));
export const protectDocument = command<
  [
    documentId: string,
    userPassword: string | null,
    ownerPassword: string | null,
    permissions: Permissions,
    outputPath: string,
  ],
  null
>('protect_document', (documentId, userPassword, ownerPassword, permissions, outputPath) => ({
  documentId,
  userPassword,
  ownerPassword,
  permissions,
  outputPath,
}));
export const unlockDocument = command<
  [inputPath: string, password: string, outputPath: string],
  null
>('unlock_document', (inputPath, password, outputPath) => ({ inputPath, password, outputPath }));
