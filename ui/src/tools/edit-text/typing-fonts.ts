import { addFont, loadProgramFonts, programFont } from '../../viewer/program-fonts';

/** A font of the document that the page can draw with. */
export interface TypingFont {
  /** For CSS, with the program's own font behind it for the letters that it lacks. */
  family: string;
  letters: ReadonlySet<string>;
}

const loaded = new Map<string, Promise<TypingFont>>();

function load(letters: string, program: string) {
  const known = loaded.get(program);
  if (known) return known;
  const name = `typing-${loaded.size}`;
  const file = Uint8Array.from(atob(program), (byte) => byte.charCodeAt(0)).buffer;
  const font = addFont(name, file).then(() => ({
    family: `${name}, ${programFont}`,
    letters: new Set(letters),
  }));
  loaded.set(program, font);
  return font;
}

/** The font of each of these texts. */
export async function typingFonts(documentId: string, page: number, objectIds: readonly number[]) {
  const [found] = await Promise.all([
    window.orvan.typingFonts(documentId, page, [...objectIds]),
    loadProgramFonts(),
  ]);
  const fonts = new Map<number, TypingFont>();
  for (const { objects, letters, program } of found) {
    const font = await load(letters, program);
    for (const id of objects) fonts.set(id, font);
  }
  return fonts;
}
