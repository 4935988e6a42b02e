import { failureText } from '../bridge/failure-text';
import { DrawingsNotSaved, fileName } from '../documents/open-document';
import { FileFailure, attempt } from '../widgets/notices';
import { text } from './texts';

/** What the commands say when the file itself is in the way, and not what should go into it. */
const isAboutFile = /^(File error|Could not write|Could not save the annotated PDF)/;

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
    const reason = isThere ? failure.message : String(failure);
    const message = isThere ? text().savedWithoutDrawings : text().couldNotSave;
    throw new FileFailure(
      message(fileName(path), failureText(reason)),
      about,
      isAboutFile.test(reason) ? [elsewhere] : [],
    );
  }
}
