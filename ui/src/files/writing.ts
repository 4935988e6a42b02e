import { failureText, isFailure } from '../bridge/failure-text';
import { fileName } from '../documents/file-names';
import { DrawingsNotSaved } from '../documents/open-document';
import { FileFailure, attempt } from '../widgets/notices';
import { text } from './texts';

/**
 * Writes a file that the user has named. If that fails, the message says which, and offers
 * `writeElsewhere`, which asks for another name.
 */
export async function writeNamed<Answer>(
  path: string,
  write: () => Promise<Answer>,
  writeElsewhere: () => unknown,
  about = `writing ${path}`,
) {
  try {
    return await write();
  } catch (failure) {
    const elsewhere = { label: text().saveAs, run: () => attempt(about, writeElsewhere) };
    const isThere = failure instanceof DrawingsNotSaved;
    const message = isThere ? text().savedWithoutDrawings : text().couldNotSave;
    throw new FileFailure(
      message(fileName(path), failureText(failure)),
      about,
      isFailure(failure, 'FileProblem') ? [elsewhere] : [],
    );
  }
}
