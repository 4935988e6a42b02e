import { useSignal } from '@preact/signals';
import type { Progress } from '../bridge/command';
import { type EngineOffer, type InstallStep, cancelInstall, installEngine } from '../bridge/office';
import { formatBytes } from '../language/language';
import { showDialog } from '../widgets/dialog';
import { TaskDialog } from '../widgets/task-dialog';
import { text } from './texts';

export function showInstallDialog(offer: EngineOffer) {
  return showDialog<void>((close) => <InstallDialog offer={offer} close={close} />);
}

function InstallDialog({ offer, close }: { offer: EngineOffer; close: () => void }) {
  const stage = useSignal<InstallStep['stage']>('downloading');

  async function run(onProgress: (progress: Progress) => void, cancelled: AbortSignal) {
    cancelled.addEventListener('abort', () => void cancelInstall());
    try {
      await installEngine((step) => {
        stage.value = step.stage;
        if (step.stage !== 'downloading') return;
        onProgress({ done: step.bytes, total: step.total || Math.max(offer.size, step.bytes) });
      });
    } finally {
      stage.value = 'downloading';
    }
    return true;
  }

  const isDownloaded = stage.value !== 'downloading';
  return (
    <TaskDialog
      title={text().installTitle}
      confirm={text().download}
      // What follows the download cannot be stopped.
      canCancel={!isDownloaded}
      run={run}
      close={close}
    >
      <p>{text().offer(offer.version, formatBytes(offer.size))}</p>
      {isDownloaded && (
        <p class="quiet" role="status">
          {stage.value === 'verifying' ? text().verifying : text().installing}
        </p>
      )}
    </TaskDialog>
  );
}
