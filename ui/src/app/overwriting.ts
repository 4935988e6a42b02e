import { listCombinableFiles } from '../bridge/commands';
import { confirm } from '../widgets/confirm';

/**
 * Commands that write several files into a folder replace files of the same name without a word,
 * so the question is asked here. The files are PDFs or pictures, which is what the listing gives.
 */
export async function mayOverwrite(
  folder: string,
  names: readonly string[],
  question: (count: number) => string,
  yes: string,
) {
  const written = new Set(names);
  const present = (await listCombinableFiles(folder)).filter((file) => written.has(file.name));
  return present.length === 0 || confirm(question(present.length), yes);
}

/** The names that such commands give: "report-1.pdf", "report-2.pdf" and so on. */
export function numberedNames(name: string, count: number, extension: string) {
  return Array.from({ length: count }, (_, index) => `${name}-${index + 1}.${extension}`);
}
