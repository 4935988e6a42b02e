import { signal } from '@preact/signals';
import { programFontFile } from '../bridge/text';
import { texts } from '../language/language';
import { loadProgramFonts } from './program-fonts';
import { FontFile } from './font-file';

/** The box around a text when it begins at 0 0, in points, as high as its ink; y grows upwards. */
export interface TextBox {
  left: number;
  bottom: number;
  right: number;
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
  if (file.byteLength > 0) stampFont.value = new StampFont(new FontFile(file));
}

export class StampFont {
  constructor(private file: FontFile) {}

  /** The letters of a text that the font does not have. */
  missing(words: string) {
    return [...new Set(words)].filter((letter) => letter >= ' ' && !this.file.has(letter));
  }

  /** As the engine measures: from the first letter's origin to the end of the last one. */
  measure(text: string, size: number): TextBox {
    const glyphs = [...text].map((letter) => this.file.glyph(letter));
    const scale = size / this.file.unitsPerSize;
    return {
      left: 0,
      bottom: Math.min(...glyphs.map(({ bottom }) => bottom * scale)),
      right: glyphs.reduce((end, { advance }) => end + advance * scale, 0),
      top: Math.max(...glyphs.map(({ top }) => top * scale)),
    };
  }

  /** Where each letter begins. */
  starts(text: string, size: number) {
    let at = 0;
    return [...text].map((letter) => {
      const start = at;
      at += (this.file.glyph(letter).advance * size) / this.file.unitsPerSize;
      return start;
    });
  }
}
