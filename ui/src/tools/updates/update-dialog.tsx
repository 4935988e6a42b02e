import { restartProgram } from '../../files/closing';
import type { Progress } from '../../bridge/command';
import { confirm } from '../../widgets/confirm';
import { showDialog } from '../../widgets/dialog';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

/** Shows what is new, installs it if the user wants it, and then offers to start anew. */
export async function offerUpdate(update: Update) {
  let isHandedOver = false;

  async function install(onProgress: (progress: Progress) => void) {
    const stopListening = window.orvan.listen('update-progress', onProgress);
    try {
      await window.orvan.shell.installUpdate(update);
    } finally {
      stopListening();
    }
    isHandedOver = true;
    return true;
  }

  await showDialog<void>((close) => (
    <TaskDialog
      title={text().available(update.version)}
      confirm={text().install}
      run={install}
      close={close}
    >
      <p class="long-text">{update.notes || text().noNotes}</p>
    </TaskDialog>
  ));
  if (!isHandedOver) return;
  if (await confirm(text().handedOver(update.version), text().restart)) await restartProgram();
}
