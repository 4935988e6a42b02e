import type { PointBox, Rect } from './boxes';
import { command, readingCommand } from './command';
import type { Changed, Loss } from './documents';

export interface PageCrop {
  index: number;
  /** Left, bottom, right and top in points. */
  rectPts: PointBox;
  /** How far the page is turned clockwise for display, in degrees. */
  rotation: number;
}

export type SplitMode =
  { kind: 'everyN'; value: number } | { kind: 'ranges'; value: [start: number, end: number][] };

export const rotatePages = command<[documentId: string, indices: number[], delta: number], Changed>(
  'rotate_pages',
  'documentId',
  'indices',
  'delta',
);

export const deletePages = command<[documentId: string, indices: number[]], Changed>(
  'delete_pages',
  'documentId',
  'indices',
);

export const movePages = command<[documentId: string, newOrder: number[]], Changed>(
  'move_pages',
  'documentId',
  'newOrder',
);

export const duplicatePages = command<
  [documentId: string, indices: number[]],
  Changed & { insertedIndices: number[] }
>('duplicate_pages', 'documentId', 'indices');

export const insertBlankPage = command<
  [documentId: string, atIndex: number, widthPts: number, heightPts: number],
  Changed
>('insert_blank_page', 'documentId', 'atIndex', 'widthPts', 'heightPts');

/** `endsStandardsClaim`: the document said until now that it was PDF/A or PDF/UA. */
type Inserted = Changed & { insertedCount: number; losses: Loss[]; endsStandardsClaim: boolean };

export const insertPagesFromFile = command<
  [documentId: string, atIndex: number, path: string],
  Inserted
>('insert_pages_from_file', 'documentId', 'atIndex', 'path');

export const replacePages = command<
  [documentId: string, start: number, count: number, path: string],
  Inserted
>('replace_pages', 'documentId', 'start', 'count', 'path');

/** `rect` is in fractions of the media box, before the page is turned. */
export const cropPages = command<
  [documentId: string, indices: number[], rect: Rect],
  Changed & { previous: PageCrop[] }
>('crop_pages', 'documentId', 'indices', 'rect');

export const restoreCrops = command<[documentId: string, crops: PageCrop[]], Changed>(
  'restore_crops',
  'documentId',
  'crops',
);

/** With `unsigned`, what signatures show on the pages is left out as well. */
export const extractPages = readingCommand<
  [indices: number[], outputPath: string, unsigned?: boolean],
  null
>('extract_pages', 'indices', 'outputPath', 'unsigned');

/** The names of attached files that extracting these pages, or splitting like this, leaves out. */
export const attachmentsLeftBehind = readingCommand<
  [indices: number[] | null, mode?: SplitMode],
  string[]
>('attachments_left_behind', 'indices', 'mode');

export const splitDocument = readingCommand<
  [mode: SplitMode, outputDir: string, baseName: string],
  string[]
>('split_document', 'mode', 'outputDir', 'baseName');
