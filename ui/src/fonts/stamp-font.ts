import { signal } from '@preact/signals';
import { programFontFile } from '../bridge/text';
import { texts } from '../language/language';
import { newCanvas } from '../widgets/element';
import { loadProgramFonts, programFont } from './program-fonts';
import { charactersIn } from './font-file';

/** Of a text, in points: as high as its ink, from the line that it stands on. y grows upwards. */
export interface TextBox {
  width: number;
  bottom: number;
  top: number;
}

/** What stamps and drawn texts are written in. None until it is there. */
export const stampFont = signal<StampFont | undefined>(undefined);

const text = texts({
  missing: (letters: string) => [`The font has no ${letters}.`, `Font nema ${letters}.`],
});

/** Why this cannot be put on pages, if so. */
export function whyNotWritten(words: string) {
  const missing = stampFont.value?.missing(words) ?? [];
  return missing.length > 0 ? text().missing(missing.join(' ')) : undefined;
}

let isAskedFor = false;

export async function loadStampFont() {
  if (isAskedFor) return;
  isAskedFor = true;
  const [file] = await Promise.all([programFontFile({ name: 'sans' }), loadProgramFonts()]);
  // A browser without the program has none, and shows no preview.
  if (file.byteLength > 0) stampFont.value = new StampFont(charactersIn(file));
}

/** In pixels: the web view rounds the width of every letter to whole ones. */
const measuredSize = 2000;

export class StampFont {
  #pen = newCanvas(0, 0).getContext('2d')!;

  constructor(private characters: ReturnType<typeof charactersIn>) {
    this.#pen.font = `${measuredSize}px ${programFont}`;
  }

  /** The letters of a text that the font does not have. */
  missing(words: string) {
    const has = (letter: string) =>
      this.characters.some(([first, last]) => letter.codePointAt(0)! >= first && letter.codePointAt(0)! <= last);
    return [...new Set(words)].filter((letter) => letter >= ' ' && !has(letter));
  }

  /** As the engine measures: from the first letter's origin to the end of the last one. */
  measure(text: string, size: number): TextBox {
    const letters = [...text].map((letter) => this.#pen.measureText(letter));
    const scale = size / measuredSize;
    return {
      width: letters.reduce((sum, { width }) => sum + width, 0) * scale,
      bottom: -Math.max(...letters.map((letter) => letter.actualBoundingBoxDescent)) * scale,
      top: Math.max(...letters.map((letter) => letter.actualBoundingBoxAscent)) * scale,
    };
  }

  /** Where each letter begins. */
  starts(text: string, size: number) {
    let at = 0;
    return [...text].map((letter) => {
      const start = at;
      at += (this.#pen.measureText(letter).width * size) / measuredSize;
      return start;
    });
  }
}
