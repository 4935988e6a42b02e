import type { FieldColour, FormField, Typeface } from '../bridge/forms';
import { loadProgramFonts, programFont } from '../viewer/program-fonts';

// As the program writes the values of fields into the file: see `src/forms/field_text.cpp`.

/** In heights of a line. */
const singleLine = 1.3;
const lineSpacing = 1.15;
const usualSize = 12;
export const smallestSize = 4;

const families = {
  sans: "Helvetica, Arial, 'Liberation Sans', 'Nimbus Sans', sans-serif",
  serif: "'Times New Roman', 'Liberation Serif', 'Nimbus Roman', serif",
  mono: "'Nimbus Mono PS', 'Courier New', 'Liberation Mono', monospace",
};

/** What the fonts of forms lack. Single letters come from one that looks alike, other scripts from the program's. */
const unusualLetters = /[^\n -~\u00a0-\u00ff–—‘’“”…€]/g;

export function fontOf({ typeface, family, isBold, isItalic }: Typeface, words: string) {
  const unusual = words.match(unusualLetters)?.length ?? 0;
  if (2 * unusual > words.length) {
    void loadProgramFonts();
    return { family: programFont, weight: 400, style: 'normal' };
  }
  const known = family && `${JSON.stringify(family)}, `;
  return { family: known + families[typeface], weight: isBold ? 700 : 400, style: isItalic ? 'italic' : 'normal' };
}

export function colourOf(colour: FieldColour | null, otherwise: string) {
  const parts = colour?.map((part) => Math.round(Math.min(Math.max(part, 0), 1) * 255));
  return parts ? `rgb(${parts.join(' ')})` : otherwise;
}

const pen = document.createElement('canvas').getContext('2d')!;

/** In sizes of the font: `above` and `below` its line is ink, and `middle` is where the web view has that of a line. */
function measure(words: string, typeface: Typeface) {
  const { family, weight, style } = fontOf(typeface, words);
  pen.font = `${style} ${weight} 100px ${family}`;
  const measured = pen.measureText(words);
  return {
    width: measured.width / 100,
    above: Math.max(measured.actualBoundingBoxAscent, 0) / 100,
    below: Math.max(measured.actualBoundingBoxDescent, 0) / 100,
    middle: (measured.fontBoundingBoxAscent - measured.fontBoundingBoxDescent) / 200,
  };
}

interface Room {
  /** In points. */
  width: number;
  height: number;
}

/**
 * The size of a single line in a field, and how far below the field's middle its own has to be, in points.
 * Where each letter has a cell, `width` is that of one.
 */
export function singleLineIn(
  { width, height }: Room,
  words: string,
  field: FormField,
  typeface: Typeface,
  isInCells = false,
) {
  const { ascent, descent } = typeface;
  const ink = measure(words, typeface);
  const across = isInCells ? [...words].map((letter) => measure(letter, typeface).width) : [ink.width];
  const widestPart = Math.max(...across, 0);
  const lineHeight = field.fontSizePt ? 0 : (ascent - descent) * singleLine;
  const highest = height / Math.max(lineHeight, ink.above + ink.below);
  const widest = widestPart > 0 ? width / widestPart : Infinity;
  const size = Math.min(field.fontSizePt || Infinity, Math.max(Math.min(highest, widest), smallestSize));
  // In the middle, but nothing of the letters is cut off. Lines side by side stand on one height.
  let baseline = (height + size * (ascent + descent)) / 2;
  for (const { above, below } of [measure('Ég', typeface), ink]) {
    baseline = Math.max(baseline, size * above);
    baseline = Math.min(baseline, height - size * below);
  }
  return { size, down: baseline - size * ink.middle - height / 2 };
}

export const lineHeightOf = ({ ascent, descent }: Typeface) => (ascent - descent) * lineSpacing;

/** How much further down than in the web view the first of several lines stands, in sizes of the font. */
export function firstLineDown(words: string, typeface: Typeface) {
  const { above, middle } = measure(words.split('\n', 1)[0]!, typeface);
  return Math.max(above, typeface.ascent) - middle - lineHeightOf(typeface) / 2;
}

/** The sizes to try for several lines, from the largest. */
export function* paragraphSizes({ fontSizePt }: FormField): Generator<number> {
  const largest = fontSizePt || usualSize;
  for (let size = largest; size >= Math.min(largest, smallestSize); size -= 0.5) yield size;
}

export const listSize = ({ fontSizePt }: FormField) => fontSizePt || usualSize;
