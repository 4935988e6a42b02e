import { fileSizes } from '../bridge/documents';
import { englishCount, serbianCount, texts } from '../language/language';
import { confirm } from '../widgets/confirm';
import { refuseOpenFiles } from './file-dialogs';

const text = texts({
  question: (count: number) => [
    count === 1
      ? 'A file with the same name is already there and will be replaced.'
      : `${englishCount(count, 'file')} with the same names are already there and will be replaced.`,
    count === 1
      ? 'Datoteka s istim imenom već postoji i biće zamenjena.'
      : `Već ${serbianCount(count, 'datoteka ima isto ime i biće zamenjena', 'datoteke imaju ista imena i biće zamenjene', 'datoteka ima ista imena i biće zamenjeno')}.`,
  ],
});

/** For files whose exact names the save dialog has not asked about; commands simply replace them. */
export async function mayOverwrite(paths: string[]) {
  refuseOpenFiles(paths);
  const present = (await fileSizes({ paths })).filter((size) => size !== null).length;
  return present === 0 || confirm(text().question(present), text().replace);
}

/** The files that commands write for one name, counted from 0: "report-1.pdf", "report-2.pdf" and so on. */
export function numberedFiles(folder: string, name: string, places: Iterable<number>, extension: string) {
  return Array.from(places, (place) => `${folder}/${name}-${place + 1}.${extension}`);
}
