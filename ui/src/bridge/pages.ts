import type { PointBox, Rect } from './boxes';
import { documentCommand, readingCommand } from './command';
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

export const rotatePages = documentCommand<Changed, { indices: number[]; delta: number }>('rotate_pages');

export const deletePages = documentCommand<Changed, { indices: number[] }>('delete_pages');

export const movePages = documentCommand<Changed, { newOrder: number[] }>('move_pages');

export const duplicatePages = documentCommand<Changed & { insertedIndices: number[] }, { indices: number[] }>(
  'duplicate_pages',
);

export const insertBlankPage = documentCommand<
  Changed,
  { atIndex: number; widthPts: number; heightPts: number }
>('insert_blank_page');

/** `endsStandardsClaim`: the document said until now that it was PDF/A or PDF/UA. */
type Inserted = Changed & { insertedCount: number; losses: Loss[]; endsStandardsClaim: boolean };

export const insertPagesFromFile = documentCommand<Inserted, { atIndex: number; path: string }>(
  'insert_pages_from_file',
);

export const replacePages = documentCommand<Inserted, { start: number; count: number; path: string }>(
  'replace_pages',
);

/** `rect` is in fractions of the media box, before the page is turned. */
export const cropPages = documentCommand<
  Changed & { previous: PageCrop[] },
  { indices: number[]; rect: Rect }
>('crop_pages');

export const restoreCrops = documentCommand<Changed, { crops: PageCrop[] }>('restore_crops');

/** With `unsigned`, what signatures show on the pages is left out as well. */
export const extractPages = readingCommand<
  null,
  { indices: number[]; outputPath: string; unsigned?: boolean }
>('extract_pages');

/** The names of attached files that extracting these pages, or splitting like this, leaves out. */
export const attachmentsLeftBehind = readingCommand<string[], { indices: number[] | null; mode?: SplitMode }>(
  'attachments_left_behind',
);

export const splitDocument = readingCommand<
  string[],
  { mode: SplitMode; outputDir: string; baseName: string }
>('split_document');
