import * as commands from '../../bridge/printing';
import { choosePdfToWrite } from '../../files/file-dialogs';
import { openFiles } from '../../files/opening';
import { choose } from '../../widgets/confirm';
import { notifyFailure } from '../../widgets/notices';
import { text } from './texts';

// PDFs that other programs have "printed" for this one to keep.

/** One after the other: each asks where it should go. */
let work: Promise<unknown> = Promise.resolve();

export function keepCaptured(path: string) {
  work = work.then(() => askForPlace(path)).catch((failure: unknown) => notifyFailure(failure, path));
  return work;
}

/** Those that the program was started with. */
export async function keepWaiting() {
  for (;;) {
    const path = await commands.takePrintCapture();
    if (path === null) return;
    void keepCaptured(path);
  }
}

async function askForPlace(path: string) {
  await commands.validateCapturedPdf({ path });
  for (;;) {
    const target = await keep(path);
    if (target) return openFiles([target]);
    const answer = await choose(
      text().notKept,
      text().notKeptHint,
      text().discard,
      text().choosePlace,
    );
    if (answer === 'loss') return commands.discardPrintCapture({ temp: path });
  }
}

/** Answers where it is now; nothing if it is still where it was. */
async function keep(path: string) {
  try {
    const target = await choosePdfToWrite(text().captured, undefined, text().keepTitle);
    if (target) await commands.finalizePrintCapture({ temp: path, target });
    return target;
  } catch (failure) {
    // It is the only copy, and another place may take it.
    notifyFailure(failure, path);
    return undefined;
  }
}
