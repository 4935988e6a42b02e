import { command, documentCommand, invoke } from './command';
import type { ContentChanged } from './documents';

export interface OcrLanguage {
  /** "eng" */
  code: string;
  name: string;
}

export interface OcrSpec {
  /** Counted from 0. */
  pages: readonly number[];
  /** One to three codes. */
  languages: readonly string[];
  /** "searchable" also straightens and turns scans; "searchableExact" adds nothing but the text. */
  output: 'searchable' | 'searchableExact' | 'editable';
  /** Only for "searchable". */
  downsampleDpi: number | null;
  /** Pages with drawings that the document does not have yet: their scans stay as they lie. */
  drawnOn?: readonly number[];
}

export type OcrProgress =
  | { stage: 'started'; jobId: number; totalPages: number }
  | { stage: 'preparing' | 'recognizing'; page: number; processed: number; totalPages: number }
  | { stage: 'applying' };

export interface OcrPage {
  page: number;
  /** An "editableFallback" has its text too, but invisible. */
  status: 'recognized' | 'skippedHasText' | 'skippedEmpty' | 'failed' | 'editableFallback';
  wordCount: number;
}

/** A word that may have been read wrongly. */
export interface Suspect {
  id: string;
  page: number;
  /** In fractions of the page as displayed. */
  bbox: { x: number; y: number; w: number; h: number };
  text: string;
  /** How it looks in the scan, in Base64; there may be none. */
  snippetPng: string;
}

interface OcrResult extends ContentChanged {
  pages: OcrPage[];
  suspects: Suspect[];
  cancelled: boolean;
}

export const runOcr = documentCommand<
  OcrResult,
  { spec: OcrSpec; onProgress: (progress: OcrProgress) => void }
>('run_ocr');

export const cancelOcr = command<boolean, { jobId: number }>('cancel_ocr');

export const isOcrAvailable = command<boolean>('ocr_engine_available');

export const listOcrLanguages = command<OcrLanguage[]>('list_ocr_languages');

/** Answers all languages with the new one. */
export const importOcrLanguage = command<OcrLanguage[], { path: string }>('import_ocr_language');

export type PageClass = 'visibleText' | 'invisibleOcrOnly' | 'imageOnly' | 'empty';

export const ocrPageClass = documentCommand<PageClass, { page: number }>('ocr_page_class');

export interface OcrCorrection {
  page: number;
  /** As a suspect has it. */
  bbox: Suspect['bbox'];
  /** Empty where nothing is written: the word goes. */
  newText: string;
}

const applyCorrections = documentCommand<
  ContentChanged,
  { corrections: readonly (OcrCorrection & { remove: boolean })[] }
>('apply_ocr_corrections');
export const applyOcrCorrections = (documentId: string, corrections: readonly OcrCorrection[]) =>
  applyCorrections(
    documentId,
    { corrections: corrections.map((one) => ({ ...one, remove: one.newText === '' })) },
  );

export interface OcrFileResult {
  status: 'done' | 'failed' | 'cancelled';
  pagesRecognized: number;
  /** Why it has failed. */
  detail: string | null;
}

/** Files are named by their place in the list. */
export type OcrFilesProgress =
  | { stage: 'started'; jobId: number }
  | { stage: 'fileStarted'; fileIndex: number }
  | { stage: 'fileProgress'; fileIndex: number; processed: number; totalPages: number }
  | { stage: 'fileFinished'; fileIndex: number; status: OcrFileResult };

/** Of every file, all pages are recognised. */
export const runOcrOnFiles = (
  files: readonly { inputPath: string; outputPath: string }[],
  spec: Omit<OcrSpec, 'pages'>,
  onProgress: (progress: OcrFilesProgress) => void,
) => invoke<OcrFileResult[]>('run_ocr_batch', { files, spec: { ...spec, pages: [] }, onProgress });
