import { useSignal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import type { Progress } from '../bridge/command';
import type { OpenDocument } from '../documents/open-document';
import { texts } from '../language/language';
import { Button } from './button';
import { Dialog } from './dialog';
import { Failure } from './failure';
import { beginTask } from './tasks';

const text = texts({
  working: ['Working…', 'U toku…'],
  hide: ['Continue in background', 'Nastavi u pozadini'],
});

interface TaskDialogProps {
  title: string;
  size?: 'small' | 'large';
  children: ComponentChildren;
  /** None as long as there is only something to read. */
  confirm?: string;
  /** In place of "Cancel", where there is nothing left to give up. */
  dismiss?: string;
  canConfirm?: boolean;
  /** The work removes things for good: as in `confirm`, Enter alone does not begin it. */
  isForGood?: boolean;
  /** Stays open in the engine until the work is done, also when its tab is closed. */
  document?: OpenDocument;
  /** The work. The dialog closes when it answers true, and shows a failure. */
  run: (
    onProgress: (progress: Progress) => void,
    cancelled: AbortSignal,
    /** Whether the dialog has stepped aside: people are busy with something else. */
    isInBackground: () => boolean,
  ) => Promise<boolean>;
  /** Whether `run` heeds its signal. The dialog goes at once, and so does what the work answers. */
  canCancel?: boolean;
  /** What is being asked for: a failure is no longer shown when this changes. */
  subject?: string;
  /** Nothing is asked before. Who dismisses it, as with Escape, gives up the work. */
  beginsItself?: boolean;
  close: () => void;
}

/**
 * A dialog that carries out a piece of work. It can step aside meanwhile, and comes back when
 * something goes wrong.
 */
export function TaskDialog(props: TaskDialogProps) {
  const { title, size, children, confirm, canConfirm = confirm !== undefined } = props;
  const { canCancel, beginsItself = false, document, run, close } = props;
  /** There while the work is under way. */
  const work = useSignal<AbortController | undefined>(undefined);
  const isHidden = useSignal(false);
  const progress = useSignal<Progress | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);
  const isRunning = work.value !== undefined;
  const lastFocus = useRef<Element | null>(null);

  async function start() {
    if (work.peek() || !(canConfirm || beginsItself)) return;
    failure.value = undefined;
    lastFocus.current = window.document.activeElement;
    const controller = (work.value = new AbortController());
    const endTask = beginTask({ title, progress, isHidden, cancel: canCancel ? cancel : undefined });
    const { signal } = controller;
    signal.addEventListener('abort', endTask);
    const result = run((step) => (progress.value = step), signal, () => isHidden.peek());
    document?.keepOpenFor(result);
    try {
      if ((await result) && !signal.aborted) close();
    } catch (reason) {
      failure.value = reason;
    } finally {
      endTask();
      work.value = undefined;
      isHidden.value = false;
      progress.value = undefined;
    }
  }

  function cancel() {
    work.peek()?.abort();
    close();
  }

  useEffect(() => {
    if (beginsItself) void start();
  }, []);

  useEffect(() => {
    failure.value = undefined;
  }, [props.subject]);

  // The button that began the work was disabled meanwhile, which takes the focus from it.
  useEffect(() => {
    const isLost = window.document.activeElement === window.document.body;
    if (!isRunning && isLost && lastFocus.current instanceof HTMLElement) lastFocus.current.focus();
  }, [isRunning]);

  const hide = () => void (isHidden.value = true);
  const dismiss = beginsItself ? cancel : isRunning ? hide : close;
  return (
    <Dialog
      title={title}
      size={size}
      isHidden={isHidden.value}
      onSubmit={() => void start()}
      onDismiss={dismiss}
      buttons={
        <>
          {isRunning && (
            <progress
              aria-label={text().working}
              value={progress.value?.done}
              max={progress.value?.total}
            />
          )}
          {isRunning && (
            <Button onClick={hide} testId="task-hide">
              {text().hide}
            </Button>
          )}
          {(!isRunning || canCancel) && (
            <Button autoFocus={props.isForGood} onClick={cancel} testId="dialog-cancel">
              {props.dismiss ?? text().cancel}
            </Button>
          )}
          {confirm !== undefined && (
            <Button
              type="submit"
              kind="primary"
              disabled={isRunning || !canConfirm}
              testId="dialog-confirm"
            >
              {confirm}
            </Button>
          )}
        </>
      }
    >
      {children}
      <Failure reason={failure.value} testId="dialog-error" />
    </Dialog>
  );
}
