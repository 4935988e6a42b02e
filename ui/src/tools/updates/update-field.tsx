import { useSignal } from '@preact/signals';
import type { Progress } from '../../bridge/command';
import { restartProgram } from '../../files/closing';
import { Button } from '../../widgets/button';
import { confirm } from '../../widgets/confirm';
import { showDialog } from '../../widgets/dialog';
import { Failure } from '../../widgets/failure';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

/** Says which version is running and looks for a newer one. */
export function UpdateField() {
  const state = useSignal<'unknown' | 'checking' | 'newest'>('unknown');
  const failure = useSignal<unknown>(undefined);

  async function check() {
    state.value = 'checking';
    failure.value = undefined;
    try {
      const update = await window.orvan.shell.checkForUpdate();
      state.value = update ? 'unknown' : 'newest';
      if (update) await offerUpdate(update);
    } catch (reason) {
      state.value = 'unknown';
      failure.value = reason;
    }
  }

  const { version, hasUpdates } = window.orvan;
  if (!hasUpdates) return null;
  const isChecking = state.value === 'checking';
  return (
    <div class="field">
      <span class="field-label">{text().label}</span>
      <p class="quiet" role="status">
        {state.value === 'newest' ? text().newest(version) : text().running(version)}
      </p>
      <Failure reason={failure.value} testId="dialog-error" />
      <Button kind="outlined" disabled={isChecking} onClick={() => void check()}>
        {isChecking ? text().checking : text().check}
      </Button>
    </div>
  );
}

/** Shows what is new, installs it if the user wants it, and then offers to start anew. */
async function offerUpdate(update: Update) {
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
