import { signal } from '@preact/signals';
import { programFontFile } from '../bridge/text';
import { loadProgramFonts } from './program-fonts';
import { FontFile } from './font-file';

/** The box around a text's ink when it begins at 0 0, in points; y grows upwards. */
export interface TextBox {
  left: number;
  bottom: number;
  right: number;
  top: number;
}

/** What stamps and drawn texts are written in. None until it is there. */
export const stampFont = signal<StampFont | undefined>(undefined);

let isAskedFor = false;

export async function loadStampFont() {
  if (isAskedFor) return;
  isAskedFor = true;
  const [file] = await Promise.all([programFontFile('sans'), loadProgramFonts()]);
  // A browser without the program has none, and shows no preview.
  if (file.byteLength > 0) stampFont.value = new StampFont(new FontFile(file));
}

export class StampFont {
  constructor(private file: FontFile) {}

  /** The letters of a text that the font does not have. */
  missing(text: string) {
    return [...new Set(text)].filter((letter) => letter >= ' ' && !this.file.has(letter));
  }

  /** As the engine measures: letter by letter, where a blank is a point on the line. */
  measure(text: string, size: number): TextBox {
    const starts = this.starts(text, size);
    const glyphs = [...text].map((letter) => this.file.glyph(letter));
    const scale = size / this.file.unitsPerSize;
    return {
      left: Math.min(...glyphs.map(({ left }, index) => starts[index]! + left * scale)),
      bottom: Math.min(...glyphs.map(({ bottom }) => bottom * scale)),
      right: Math.max(...glyphs.map(({ right }, index) => starts[index]! + right * scale)),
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
