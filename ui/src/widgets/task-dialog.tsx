import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import type { Progress } from '../bridge/command';
import { failureText } from '../bridge/failure-text';
import type { OpenDocument } from '../documents/open-document';
import { texts } from '../language/language';
import { testIds } from '../test-ids';
import { Button } from './button';
import { Dialog } from './dialog';
import { beginTask } from './tasks';

const text = texts(
  { cancel: 'Cancel', working: 'Working…', hide: 'Continue in background' },
  { cancel: 'Odustani', working: 'U toku…', hide: 'Nastavi u pozadini' },
);

interface TaskDialogProps {
  title: string;
  size?: 'small' | 'large';
  children: ComponentChildren;
  confirm: string;
  canConfirm?: boolean;
  /** Stays open in the engine until the work is done, also when its tab is closed. */
  document?: OpenDocument;
  /** The work. The dialog closes when it answers true, and shows a failure. */
  run: (onProgress: (progress: Progress) => void) => Promise<boolean>;
  close: () => void;
}

/**
 * A dialog that carries out a piece of work. As the work cannot be stopped, the dialog can step
 * aside meanwhile; it comes back when something goes wrong.
 */
export function TaskDialog(props: TaskDialogProps) {
  const { title, size, children, confirm, canConfirm = true, document, run, close } = props;
  const isRunning = useSignal(false);
  const isHidden = useSignal(false);
  const progress = useSignal<Progress | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);

  async function start() {
    if (isRunning.value || !canConfirm) return;
    isRunning.value = true;
    failure.value = undefined;
    const endTask = beginTask({ title, progress, isHidden });
    const work = run((step) => (progress.value = step));
    document?.keepOpenFor(work);
    try {
      if (await work) close();
    } catch (reason) {
      failure.value = reason;
    } finally {
      endTask();
      isRunning.value = false;
      isHidden.value = false;
      progress.value = undefined;
    }
  }

  const dismiss = () => (isRunning.value ? void (isHidden.value = true) : close());
  return (
    <Dialog
      title={title}
      size={size}
      isHidden={isHidden.value}
      onSubmit={() => void start()}
      onDismiss={dismiss}
      buttons={
        <>
          {isRunning.value && (
            <progress
              aria-label={text().working}
              value={progress.value?.done}
              max={progress.value?.total}
            />
          )}
          <Button onClick={dismiss} testId={testIds.dialogCancel}>
            {isRunning.value ? text().hide : text().cancel}
          </Button>
          <Button
            type="submit"
            kind="primary"
            disabled={isRunning.value || !canConfirm}
            testId={testIds.dialogConfirm}
          >
            {confirm}
          </Button>
        </>
      }
    >
      {children}
      {failure.value !== undefined && (
        <p class="failure" role="alert" data-testid={testIds.dialogError}>
          {failureText(failure.value)}
        </p>
      )}
    </Dialog>
  );
}
