import type { Rect } from './boxes';

/** 0 to 255 each. */
export interface Color {
  r: number;
  g: number;
  b: number;
}

/** A drawing as commands take it. Places are fractions of the visible page as displayed. */
export interface AnnotationInput {
  kind: 'highlight' | 'rectangle' | 'ellipse' | 'line' | 'ink' | 'text' | 'image' | 'signature';
  /** Counted from 0. */
  page: number;
  rect?: Rect & { page: number };
  /** x, y, x, y... */
  points?: number[];
  color: Color;
  opacity: number;
  /** In points, as the font's size. */
  strokeWidth: number;
  text?: string;
  fontSize?: number;
  imageBase64?: string;
  /** Of a highlight, which others read as a comment. */
  author?: string;
  /** Likewise; in seconds since 1970. */
  created?: number;
  /** Of a picture, in degrees, counter-clockwise. */
  rotation?: number;
}
