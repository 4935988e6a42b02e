import { useSignal } from '@preact/signals';
import type { Progress } from '../../bridge/command';
import { type EngineOffer, type InstallStep, cancelInstall, installEngine } from '../../bridge/office';
import { formatBytes } from '../../language/language';
import { showDialog } from '../../widgets/dialog';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

export function showInstallDialog(offer: EngineOffer) {
  return showDialog<void>((close) => <InstallDialog offer={offer} close={close} />);
}

function InstallDialog({ offer, close }: { offer: EngineOffer; close: () => void }) {
  const step = useSignal<InstallStep | undefined>(undefined);

  async function run(onProgress: (progress: Progress) => void, cancelled: AbortSignal) {
    cancelled.addEventListener('abort', () => void cancelInstall());
    try {
      await installEngine({ onProgress: (next) => {
        step.value = next;
        if (next.stage === 'downloading') onProgress({ done: next.bytes, total: sizeOf(next, offer) });
      } });
    } finally {
      step.value = undefined;
    }
    return true;
  }

  return (
    <TaskDialog
      title={text().installTitle}
      confirm={text().download}
      // What follows the download cannot be stopped.
      canCancel={!step.value || step.value.stage === 'downloading'}
      run={run}
      close={close}
    >
      <p>{text().offer(offer.version, formatBytes(offer.size))}</p>
      {step.value && (
        <p class="quiet" role="status">
          {describe(step.value, offer)}
        </p>
      )}
    </TaskDialog>
  );
}

/** The server may not say how long the file is, and the offer may be wrong. */
function sizeOf({ bytes, total }: { bytes: number; total: number }, offer: EngineOffer) {
  return total || Math.max(offer.size, bytes);
}

function describe(step: InstallStep, offer: EngineOffer) {
  if (step.stage !== 'downloading') return text()[step.stage];
  return text().downloaded(formatBytes(step.bytes), formatBytes(sizeOf(step, offer)));
}
