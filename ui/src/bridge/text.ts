import type { Rect } from './boxes';
import { command } from './command';

export interface FontFlags {
  bold: boolean;
  italic: boolean;
  serif: boolean;
  monospace: boolean;
}

/** Each from 0 to 255. */
export interface RgbaColor {
  r: number;
  g: number;
  b: number;
  a: number;
}

/** What one text object of the page draws. All places are fractions of the page as displayed. */
export interface TextRun {
  /** A line feed or a blank in front may come from joining the objects of a paragraph. */
  text: string;
  fontName: string;
  fontResourceId: string | null;
  fontFlags: FontFlags;
  /** In points. */
  size: number;
  color: RgbaColor;
  renderMode: 'fill' | 'stroke' | 'fillStroke' | 'invisible' | 'other';
  /** For each character, from the last one backwards: what joining put in front has none. */
  charBoxes: Rect[];
}

/** A paragraph. */
export interface TextBlock {
  /** Holds as long as the page stays as it is. */
  id: number;
  objectIds: number[];
  bbox: Rect;
  runs: TextRun[];
  editable: boolean;
  /** Invisible text, as recognition lays it over a scan. */
  overImage: boolean;
  direction: 'ltr' | 'rtl';
}

/** An embedded font with which the page can draw as the document does. */
export interface TextFont {
  id: string;
  family: string;
  mimeType: string;
  dataBase64: string;
}

export interface TextLayout {
  page: number;
  fonts: TextFont[];
  /** In reading order. */
  blocks: TextBlock[];
}

/** The fonts outweigh the text by far: only who draws with them asks for them. */
export const extractTextLayout = command<
  [documentId: string, page: number, fonts: boolean],
  TextLayout
>('extract_text_layout', (documentId, page, fonts) => ({ documentId, page, fonts }));
