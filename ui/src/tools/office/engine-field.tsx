import { signal, useSignal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import type { Progress } from '../../bridge/command';
import { isFailure } from '../../bridge/failure-text';
import {
  type EngineOffer,
  type EngineStatus,
  type InstallStep,
  cancelInstall,
  engineOffer,
  engineStatus,
  installEngine,
  removeEngine,
} from '../../bridge/office';
import { formatBytes } from '../../language/language';
import { Button } from '../../widgets/button';
import { confirm } from '../../widgets/confirm';
import { showDialog } from '../../widgets/dialog';
import { listen } from '../../widgets/element';
import { Failure } from '../../widgets/failure';
import { notifyFailure } from '../../widgets/notices';
import { TaskDialog } from '../../widgets/task-dialog';
import { text } from './texts';

/** Somebody was about to open an office file, and there is nothing to convert it. */
export const isEngineWanted = signal(false);

const status = signal<EngineStatus | undefined>(undefined);

/** To be waited for before the field is shown: it would push away what stands below it. */
export async function askForEngine() {
  await engineStatus().then((answer) => (status.value = answer), notifyFailure);
}

/** Which program converts office files, and what to do when there is none. */
export function EngineField() {
  const element = useRef<HTMLDivElement>(null);
  const formerState = useRef<EngineStatus['state'] | undefined>(undefined);
  const offer = useSignal<EngineOffer | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);
  useEffect(() => {
    // Without a server there is nothing to offer; one that is out of reach says so when it matters.
    engineOffer().then(
      (answer) => (offer.value = answer),
      (reason) => (failure.value = isFailure(reason, 'NoServer') ? undefined : reason),
    );
  }, []);
  useEffect(() => {
    const state = status.value?.state;
    const hasBecomeReady = state === 'ready' && (formerState.current ?? state) !== state;
    formerState.current = state;
    // What had the focus is gone, or has become the button that removes what was just installed.
    if (hasBecomeReady)
      element.current?.closest('dialog')?.querySelector<HTMLElement>('[type=submit]')?.focus();
    if (!isEngineWanted.peek() || state === 'ready') return;
    element.current?.scrollIntoView({ block: 'nearest' });
    element.current?.querySelector('button')?.focus();
  }, [status.value?.state, offer.value]);
  // Who has installed a program meanwhile comes back to find it.
  useEffect(() => listen(window, 'focus', () => void askForEngine()), []);

  async function install() {
    await showInstallDialog(offer.value!);
    await askForEngine();
  }

  async function remove() {
    if (!(await confirm(text().removeQuestion, text().remove))) return;
    await removeEngine();
    await askForEngine();
  }

  if (!status.value) return null;
  const { state } = status.value;
  const isReady = state === 'ready';
  const action = actionFor(status.value, offer.value);
  return (
    <div class="field" ref={element} data-testid="office-engine">
      <span class="field-label">{text().files}</span>
      {isEngineWanted.value && !isReady && <p role="alert">{text().needed}</p>}
      <p class={isReady || state === 'notInstalled' ? 'quiet' : 'failure'} role="status">
        {/* Who was sent here has just read that there is none. */}
        {!(isEngineWanted.value && state === 'notInstalled') && `${describe(status.value)} `}
        {!isReady && !offer.value && (state === 'notInstalled' ? text().advice : text().removeAdvice)}
      </p>
      {!isReady && <Failure reason={failure.value} testId="dialog-error" />}
      <div class="fields-in-row">
        {action && (
          <Button kind="outlined" onClick={() => void install().catch(notifyFailure)}>
            {action}
          </Button>
        )}
        {!isReady && (
          <Button kind="outlined" onClick={() => void askForEngine()}>
            {text().checkAgain}
          </Button>
        )}
        {isInstalled(status.value) && (
          <Button kind="outlined" testId="office-remove" onClick={() => void remove().catch(notifyFailure)}>
            {text().remove}
          </Button>
        )}
      </div>
    </div>
  );
}

const isOwn = (status: EngineStatus) =>
  status.state === 'ready' && status.version !== 'system' && status.version !== 'env';

const isInstalled = (status: EngineStatus) =>
  isOwn(status) || status.state === 'corrupted' || status.state === 'updateRequired';

function describe(status: EngineStatus) {
  if (status.state === 'notInstalled') return text().notInstalled;
  if (status.state === 'corrupted') return text().corrupted;
  if (status.state === 'updateRequired') return text().outdated(status.installed);
  if (status.version === 'system') return text().system;
  return status.version === 'env' ? text().chosen : text().installed(status.version);
}

/** What the offer is good for; nothing where the system's own program does. */
function actionFor(status: EngineStatus, offer: EngineOffer | undefined) {
  if (!offer) return undefined;
  if (status.state === 'notInstalled') return text().install;
  if (status.state === 'corrupted') return text().repair;
  const isNew = status.state === 'updateRequired' || (isOwn(status) && status.version !== offer.version);
  return isNew ? text().update : undefined;
}

function showInstallDialog(offer: EngineOffer) {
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
          {progressOf(step.value, offer)}
        </p>
      )}
    </TaskDialog>
  );
}

/** The server may not say how long the file is, and the offer may be wrong. */
function sizeOf({ bytes, total }: { bytes: number; total: number }, offer: EngineOffer) {
  return total || Math.max(offer.size, bytes);
}

function progressOf(step: InstallStep, offer: EngineOffer) {
  if (step.stage !== 'downloading') return text()[step.stage];
  return text().downloaded(formatBytes(step.bytes), formatBytes(sizeOf(step, offer)));
}
