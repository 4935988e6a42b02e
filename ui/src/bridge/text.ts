import type { Rect } from './boxes';
import { command, documentCommand, invoke } from './command';
import type { AnnotationInput, Color } from './drawings';

interface FontFlags {
  bold: boolean;
  italic: boolean;
  serif: boolean;
  monospace: boolean;
}

/** Each from 0 to 255. */
export interface RgbaColor extends Color {
  a: number;
}

/** What one text object of the page draws. All places are fractions of the page as displayed. */
export interface TextRun {
  /** A line feed or a blank in front may come from joining the objects of a paragraph. */
  text: string;
  fontFlags: FontFlags;
  /** In points. */
  size: number;
  color: RgbaColor;
  renderMode: 'fill' | 'stroke' | 'fillStroke' | 'invisible' | 'other';
  /** For each character, from the last one backwards: what joining put in front has none. */
  charBoxes: Rect[];
}

/** What recognition has read there: people see the scan. */
export const isScanned = ({ renderMode }: TextRun) => renderMode === 'invisible';

/** What a paragraph is on its page. */
type TextKind =
  | 'running'
  | 'item'
  | 'cell'
  | 'label'
  | 'entry'
  | 'note'
  | 'mark'
  | 'header'
  | 'footer';

/** From one row or column to another one, counted over the page. */
export type Span = [first: number, last: number];

/** A cell may reach over several of both. Columns are counted as the table is read. */
export interface TableCell {
  rows: Span;
  columns: Span;
}

/** A paragraph. */
export interface TextBlock {
  /** Holds as long as the page stays as it is. */
  id: number;
  objectIds: number[];
  bbox: Rect;
  runs: TextRun[];
  /** Not what was filled in or typed onto the page: that is changed where it stands. */
  editable: boolean;
  /** Invisible text, as recognition lays it over a scan. */
  overImage: boolean;
  direction: 'ltr' | 'rtl';
  kind: TextKind;
  /** Of its lines, which end only for want of room: the sentence goes on in the next one. */
  flowsOn: boolean[];
  /** The cell that drawn lines make around it. */
  cell: Rect | null;
  /** Where it stands among texts side by side and below each other, with or without drawn lines. */
  inTable: TableCell | null;
  /** What was filled in among the words of the next editable text is read before this character of it. */
  beforeCharacter: number;
}

/** In reading order. Without the fonts, which outweigh the text by far. */
export const extractTextLayout = (documentId: string, page: number) =>
  invoke<{ blocks: TextBlock[] }>('extract_text_layout', { documentId, page, fonts: false, places: true });

export interface TextQuery {
  words: string;
  matchCase: boolean;
  wholeWord: boolean;
}

/** One place where the words stand. */
export interface FindMatch {
  page: number;
  blockId: number;
  runIndex: number;
  /** In the run's text. */
  charStart: number;
  charLen: number;
  prefix: string;
  suffix: string;
  rect: Rect;
  /** One for each line. */
  rects: Rect[];
}

const queryArguments = ({ words, matchCase, wholeWord }: TextQuery) => ({
  query: words,
  matchCase,
  wholeWord,
});

/** Matches by their values, as there may be a hundred thousand: `Results` reads them. */
export interface FindColumns {
  page: number[];
  blockId: number[];
  runIndex: number[];
  charStart: number[];
  charLen: number[];
  /** How many rectangles each match has, and their numbers one after the other. */
  lines: number[];
  rects: number[];
  cut: [index: number, prefix: string, suffix: string][];
}

/** Also in what was drawn on the pages and is no part of the document yet. */
export const findText = (documentId: string, query: TextQuery, drawings: AnnotationInput[]) =>
  invoke<FindColumns>('find_text', { documentId, ...queryArguments(query), drawings, columns: true });

/** What is drawn on a page and no part of the document: it follows the text as if it were. */
export interface HeldDrawing {
  page: number;
  isHighlight: boolean;
  /** One for each line of a highlight. */
  places: readonly Rect[];
}

/** With the places that the drawings given along have now. */
export interface TextChanged<Answer> {
  answer: Answer;
  drawings: Rect[][];
}

export const replaceMatch = documentCommand<
  TextChanged<unknown>,
  { m: FindMatch; replacement: string; drawings: HeldDrawing[] }
>('replace_match');

/** How many places were replaced, how many cannot be changed, and why the first of them. */
export interface Replacements {
  replaced: number;
  left: number;
  reason: string;
  /** The pages of those that cannot be changed. */
  leftOn: number[];
}

export const replaceAll = (
  documentId: string,
  query: TextQuery,
  replacement: string,
  drawings: HeldDrawing[],
) =>
  invoke<TextChanged<Replacements>>('replace_all', {
    documentId,
    ...queryArguments(query),
    replacement,
    withReason: true,
    drawings,
  });

/** New text; what is null stays as the document has it. */
export interface EditRun {
  text: string;
  color: RgbaColor | null;
  fontSize: number | null;
  fontFlags: FontFlags | null;
  fontFamily: FontFamily | null;
}

export type FontFamily = 'sans' | 'serif' | 'mono';

/** Characters of the former text, from one up to another, and those of the new one in their place. */
export type Replaced = [formerStart: number, formerEnd: number, start: number, end: number];

export interface TextEdit {
  blockId: number;
  objectIds: number[];
  newRuns: EditRun[];
  /** In order: all else is as it was. New letters look like those in whose place they stand. */
  replaced: Replaced[];
  /** In its column; null leaves it as it stands. */
  alignment: 'leftEdge' | 'middle' | 'rightEdge' | null;
  /** An empty cell that gets the text: it looks like the block's, which stays as it is. */
  cell?: Rect;
}

export const applyTextEdit = documentCommand<
  TextChanged<unknown>,
  { page: number; edit: TextEdit; drawings: HeldDrawing[] }
>('apply_text_edit');

export interface TypingFont {
  /** The texts that use it. */
  objects: number[];
  /** All that it can write. */
  letters: string;
  /** What the others are written in. */
  standIn: 'sans' | 'serif' | 'mono';
  /** A font file, in Base64. */
  program: string;
}

export interface TypingFonts {
  fonts: TypingFont[];
  /** The texts whose hyphen at the end only broke a word. */
  brokenWords: number[];
  /** As it stands in the document. */
  alignment: 'leftEdge' | 'middle' | 'rightEdge' | 'justified';
}

/** In which these texts of a page can be typed as the document shows them. */
export const typingFonts = documentCommand<TypingFonts, { page: number; objectIds: number[] }>(
  'typing_fonts',
);

/** A stretch of a line. In points, as the text is read; without the blanks at its end. */
export interface TypedText {
  text: string;
  /** From the origin. */
  start: number;
  width: number;
  /** Above the baseline of its line. */
  rise: number;
  letterSpacing: number;
  size: number;
  /** That of its line, where raised or lowered letters are smaller: it is what people choose. */
  lineSize: number;
}

export interface TypedLine {
  /** How far below the origin. */
  baseline: number;
  texts: TypedText[];
}

export interface TypedLines {
  /** Where the paragraph's first line will begin on the displayed page, in fractions of it. */
  origin: { x: number; y: number };
  /** How far the lines are turned clockwise there, in degrees. */
  turn: number;
  /** In its own column, and in those where other texts take words from it or give some back. */
  columns: TypedLine[][];
  /** The blocks of these texts. */
  nextColumns: number[];
  /** How many lines of the last column stay: the others go to the next page. */
  here: number;
  /** From where to where its lines may reach. */
  room: [from: number, to: number];
  /** What makes way. */
  moved: MovedPart[];
}

export interface MovedPart {
  /** In fractions of the displayed page. */
  place: Rect;
  /** Downwards, in points. */
  shift: number;
}

/** How a paragraph would stand with this text. Once it was written, other columns have its last words. */
export const typedLines = documentCommand<
  TypedLines,
  { page: number; edit: TextEdit & { isWritten?: boolean } }
>('typed_lines');

/** Between the drawn lines of a table, with nothing in it. */
export interface EmptyCell {
  cell: Rect;
  /** The block that a text there should look like. */
  like: number;
}

export const emptyCells = documentCommand<EmptyCell[], { page: number }>('empty_cells');

/** The program's own font, which writes what a document's font lacks. */
export const programFontFile = command<ArrayBuffer, { name: FontFamily | `${FontFamily}-bold` }>(
  'program_font',
);
