import type { Rect } from './boxes';
import { command, documentCommand, invoke } from './command';
import type { ContentChanged, MissingPart } from './documents';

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

interface OcrResult extends ContentChanged {
  pages: OcrPage[];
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

export interface DoubtfulWord {
  page: number;
  rect: Rect;
  /** Empty where nobody could read it. */
  text: string;
  /** In place of its ink, once somebody has checked it. */
  becomesTyped: boolean;
}

/** What may have been read wrongly on these pages, and nobody has checked yet. */
export const doubtfulWords = documentCommand<DoubtfulWord[], { pages: readonly number[] }>('doubtful_words');

const applyCorrections = documentCommand<ContentChanged, { corrections: readonly object[] }>(
  'apply_ocr_corrections',
);
/** An empty text takes the word away: nothing is written there. */
export const applyOcrCorrections = (
  documentId: string,
  words: readonly { page: number; rect: Rect; newText: string }[],
) =>
  applyCorrections(documentId, {
    corrections: words.map(({ page, rect: { x, y, width: w, height: h }, newText }) => ({
      page,
      bbox: { x, y, w, h },
      newText,
      remove: newText === '',
    })),
  });

export interface OcrFileResult {
  status: 'done' | 'failed' | 'cancelled';
  pagesRecognized: number;
  /** Why it has failed. */
  detail: string | null;
  doubtfulWords: number;
  missing: MissingPart | null;
}

/** Files are named by their place in the list. */
export type OcrFilesProgress =
  | { stage: 'started'; jobId: number }
  | { stage: 'fileStarted'; fileIndex: number }
  | { stage: 'fileProgress'; fileIndex: number; processed: number; totalPages: number }
  | { stage: 'fileFinished'; fileIndex: number; status: OcrFileResult };

/** Of every file, all pages are recognised. */
export const runOcrOnFiles = (
  files: readonly { inputPath: string; outputPath: string; onlyChanged: boolean }[],
  spec: Omit<OcrSpec, 'pages'>,
  onProgress: (progress: OcrFilesProgress) => void,
) => invoke<OcrFileResult[]>('run_ocr_batch', { files, spec: { ...spec, pages: [] }, onProgress });
