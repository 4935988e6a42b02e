import type { FieldColour, FormField } from '../bridge/forms';
import { loadProgramFonts, programFont } from '../viewer/program-fonts';

// As the program writes the values of fields into the file: see `src/forms/field_text.cpp`.

/** In sizes of the font. */
export const letterHeight = 0.97;
export const paragraphLine = letterHeight * 1.15;
const singleLine = letterHeight * 1.3;
const usualSize = 12;
const smallestSize = 4;

const families: [RegExp, string][] = [
  [/^(co|courier|mono)/i, "'Courier New', 'Liberation Mono', 'Nimbus Mono PS', monospace"],
  [/^(ti|times|serif)/i, "'Times New Roman', 'Liberation Serif', 'Nimbus Roman', serif"],
];
const sans = "Helvetica, Arial, 'Liberation Sans', 'Nimbus Sans', sans-serif";

/** What the fonts of forms lack. Single letters come from one that looks alike, other scripts from the program's. */
const unusualLetters = /[^\n -~\u00a0-\u00ff–—‘’“”…€]/g;

export function fontOf({ fontName }: FormField, words: string) {
  const unusual = words.match(unusualLetters)?.length ?? 0;
  if (2 * unusual > words.length) {
    void loadProgramFonts();
    return { family: programFont, weight: 400 };
  }
  const name = fontName ?? '';
  const family = families.find(([names]) => names.test(name))?.[1] ?? sans;
  // "HeBo", "Helvetica-Bold", "TiBI"
  return { family, weight: /bold|b[oi]$/i.test(name) ? 700 : 400 };
}

export function colourOf(colour: FieldColour | null, otherwise: string) {
  const parts = colour?.map((part) => Math.round(Math.min(Math.max(part, 0), 1) * 255));
  return parts ? `rgb(${parts.join(' ')})` : otherwise;
}

const within = (size: number) => Math.max(size, smallestSize);

const pen = document.createElement('canvas').getContext('2d')!;

function widthInSizes(words: string, field: FormField) {
  const { family, weight } = fontOf(field, words);
  pen.font = `${weight} 100px ${family}`;
  return pen.measureText(words).width / 100;
}

/** In points, for a single line in a room of this size. */
export function lineSize(field: FormField, words: string, width: number, height: number) {
  const stated = field.fontSizePt || Infinity;
  const lineHeight = field.fontSizePt ? letterHeight : singleLine;
  const needed = widthInSizes(words, field);
  const widest = needed > 0 ? width / needed : Infinity;
  return Math.min(stated, within(Math.min(height / lineHeight, widest)));
}

/** The sizes to try for several lines, from the largest. */
export function* paragraphSizes({ fontSizePt }: FormField): Generator<number> {
  const largest = fontSizePt || usualSize;
  for (let size = largest; size >= Math.min(largest, smallestSize); size -= 0.5) yield size;
}

export const listSize = ({ fontSizePt }: FormField) => fontSizePt || usualSize;
