import { type FontFamily, programFontFile } from '../bridge/text';

// The fonts that the program writes with, for showing on a page what will stand there.

const names = { sans: 'OrvanSans', serif: 'OrvanSerif', mono: 'OrvanMono' };

/** Those of a document are shown with this one behind them, for what they lack. */
export const programFont = `${names.sans}, sans-serif`;

export const familyOf = (name: FontFamily) => `${names[name]}, ${programFont}`;

export async function addFont(name: string, file: ArrayBuffer, weight = '400') {
  // A browser without the program has none.
  if (file.byteLength === 0) return;
  document.fonts.add(await new FontFace(name, file, { weight }).load());
}

let fonts: Promise<unknown> | undefined;

/** Each style of the fonts, once. */
export function loadProgramFonts() {
  const load = async (name: FontFamily) => {
    const [plain, bold] = await Promise.all([
      programFontFile({ name }),
      programFontFile({ name: `${name}-bold` }),
    ]);
    await Promise.all([addFont(names[name], plain), addFont(names[name], bold, '700')]);
  };
  fonts ??= Promise.all([load('sans'), load('serif'), load('mono')]);
  return fonts;
}
