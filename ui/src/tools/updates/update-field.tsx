import { useSignal } from '@preact/signals';
import { Button } from '../../widgets/button';
import { Failure } from '../../widgets/failure';
import { text } from './texts';
import { offerUpdate } from './update-dialog';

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
      <Button
        kind="outlined"
        disabled={isChecking}
        testId="check-for-update"
        onClick={() => void check()}
      >
        {isChecking ? text().checking : text().check}
      </Button>
    </div>
  );
}
