import { documentCommand, invoke } from './command';
import type { Changed } from './documents';
import type { RgbaColor } from './text';

export interface Watermark {
  kind: 'text' | 'image';
  text: string | null;
  /** The picture's file. */
  imageBase64: string | null;
  color: RgbaColor;
  opacity: number;
  /** Counter-clockwise. */
  rotationDeg: number;
  /** 1 is the size that goes by the page's own. */
  scale: number;
  placement: 'center' | 'tile';
  pages: number[];
}

/** Stamps always lie over the page, whatever is asked for. */
export const applyWatermark = (documentId: string, watermark: Watermark) =>
  invoke<Changed>('apply_watermark', { documentId, spec: { ...watermark, behind: false } });

export const textSlots = [
  'headerLeft',
  'headerCenter',
  'headerRight',
  'footerLeft',
  'footerCenter',
  'footerRight',
] as const;
export type TextSlot = (typeof textSlots)[number];

/** The texts may hold "{page}", "{pages}" and "{date}". */
export interface HeaderFooter extends Record<TextSlot, string | null> {
  /** In points, as the margin. */
  fontSize: number;
  color: RgbaColor;
  marginPts: number;
  pages: number[];
  /** What "{page}" is on the document's first page. */
  startNumber: number;
}

export interface AppliedHeaderFooter {
  id: string;
  spec: HeaderFooter;
  /** What "{date}" became. */
  appliedDate: string;
  /** What stands on the first of its pages, and whether all have the numbers that they would get now. */
  onPages?: { texts: string[]; hasOldNumbers: boolean };
}

const listEntries = documentCommand<AppliedHeaderFooter[], { onPages: boolean }>('list_header_footers');
export const listHeaderFooters = (documentId: string) => listEntries(documentId, { onPages: true });

export const applyHeaderFooter = documentCommand<Changed, { spec: HeaderFooter }>('apply_header_footer');

export const updateHeaderFooter = documentCommand<
  Changed,
  { entryId: string; spec: HeaderFooter; keepDate?: boolean }
>('update_header_footer');

export const deleteHeaderFooter = documentCommand<Changed, { entryId: string }>('delete_header_footer');

export const removeHeaderFooters = documentCommand<Changed>('remove_header_footer');
