import * as commands from '../../bridge/text';
import { addFont, familyOf, loadProgramFonts } from '../../fonts/program-fonts';

/** A font of the document that the page can draw with. */
interface TypingFont {
  /** For CSS, with the program's own font behind it for the letters that it lacks. */
  family: string;
  letters: ReadonlySet<string>;
}

export interface TypingFonts
  extends Omit<commands.TypingFonts, 'fonts' | 'brokenWords'> {
  fonts: ReadonlyMap<number, TypingFont>;
  /** The texts that end with the first half of a word. */
  brokenWords: ReadonlySet<number>;
}

const loaded = new Map<string, Promise<TypingFont>>();

function load({ letters, program, standIn }: commands.TypingFont) {
  const key = standIn + program;
  const known = loaded.get(key);
  if (known) return known;
  const name = `typing-${loaded.size}`;
  const file = Uint8Array.from(atob(program), (byte) => byte.charCodeAt(0)).buffer;
  const font = addFont(name, file).then(() => ({
    family: `${name}, ${familyOf(standIn)}`,
    letters: new Set(letters),
  }));
  loaded.set(key, font);
  return font;
}

/** What is to know of these texts before they are typed into. */
export async function typingFonts(
  documentId: string,
  page: number,
  objectIds: readonly number[],
): Promise<TypingFonts> {
  const [found] = await Promise.all([
    commands.typingFonts(documentId, { page, objectIds: [...objectIds] }),
    loadProgramFonts(),
  ]);
  const fonts = new Map<number, TypingFont>();
  for (const file of found.fonts) {
    const font = await load(file);
    for (const id of file.objects) fonts.set(id, font);
  }
  return { ...found, fonts, brokenWords: new Set(found.brokenWords) };
}
