import type { Rect } from './boxes';
import { command } from './command';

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
  /** Of a picture, in degrees, counter-clockwise. */
  rotation?: number;
}

/** Writes a copy of the open document with these drawings in it. */
export const applyAnnotations = command<
  [documentId: string, annotations: AnnotationInput[], outputPath: string],
  { outputPath: string; count: number }
>('apply_annotations', (documentId, annotations, outputPath) => ({
  request: { documentId, annotations, outputPath },
}));
