import type { FontFamily } from '../bridge/text';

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
  fonts ??= Promise.all([
    window.orvan.standInFont('sans').then((file) => addFont(names.sans, file)),
    window.orvan.standInFont('bold').then((file) => addFont(names.sans, file, '700')),
    window.orvan.standInFont('serif').then((file) => addFont(names.serif, file)),
    window.orvan.standInFont('mono').then((file) => addFont(names.mono, file)),
  ]);
  return fonts;
}
