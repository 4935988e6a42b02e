import type { FontFamily } from '../../bridge/text';

/** A font of the document that the page can draw with. */
export interface TypingFont {
  /** For CSS, with the program's own font behind it for the letters that it lacks. */
  family: string;
  letters: ReadonlySet<string>;
}

const loaded = new Map<string, Promise<TypingFont>>();
let standIns: Promise<unknown> | undefined;

const standInName = { sans: 'OrvanSans', serif: 'OrvanSerif', mono: 'OrvanMono' };
/** What a document's font lacks is written in this one. */
const standIn = `${standInName.sans}, sans-serif`;

export const familyOf = (name: FontFamily) => `${standInName[name]}, ${standIn}`;

async function addFont(name: string, file: ArrayBuffer, weight = '400') {
  // A browser without the program has none.
  if (file.byteLength === 0) return;
  document.fonts.add(await new FontFace(name, file, { weight }).load());
}

function loadStandIns() {
  standIns ??= Promise.all([
    window.orvan.standInFont('sans').then((file) => addFont(standInName.sans, file)),
    window.orvan.standInFont('bold').then((file) => addFont(standInName.sans, file, '700')),
    window.orvan.standInFont('serif').then((file) => addFont(standInName.serif, file)),
    window.orvan.standInFont('mono').then((file) => addFont(standInName.mono, file)),
  ]);
  return standIns;
}

function load(letters: string, program: string) {
  const known = loaded.get(program);
  if (known) return known;
  const name = `typing-${loaded.size}`;
  const file = Uint8Array.from(atob(program), (byte) => byte.charCodeAt(0)).buffer;
  const font = addFont(name, file).then(() => ({
    family: `${name}, ${standIn}`,
    letters: new Set(letters),
  }));
  loaded.set(program, font);
  return font;
}

/** The font of each of these texts. */
export async function typingFonts(documentId: string, page: number, objectIds: readonly number[]) {
  const [found] = await Promise.all([
    window.orvan.typingFonts(documentId, page, [...objectIds]),
    loadStandIns(),
  ]);
  const fonts = new Map<number, TypingFont>();
  for (const { objects, letters, program } of found) {
    const font = await load(letters, program);
    for (const id of objects) fonts.set(id, font);
  }
  return fonts;
}
