import { signal, useSignal } from '@preact/signals';
import type { ComponentChildren, VNode } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { failureText } from '../bridge/failures';
import type { Progress } from '../bridge/commands';
import { texts } from '../language/language';
import { testIds } from '../test-ids';
import { Button } from './button';

const text = texts(
  { cancel: 'Cancel', working: 'Working…' },
  { cancel: 'Odustani', working: 'U toku…' },
);

interface Shown {
  number: number;
  content: VNode;
}

const shown = signal<readonly Shown[]>([]);
let lastNumber = 0;

/** Shows a dialog and answers what it was closed with; nothing if it was dismissed. */
export function showDialog<Answer>(
  render: (close: (answer?: Answer) => void) => VNode,
): Promise<Answer | undefined> {
  return new Promise((resolve) => {
    const number = ++lastNumber;
    const close = (answer?: Answer) => {
      shown.value = shown.value.filter((dialog) => dialog.number !== number);
      resolve(answer);
    };
    shown.value = [...shown.value, { number, content: render(close) }];
  });
}

export function isDialogOpen() {
  return shown.value.length > 0;
}

/** Where dialogs appear; stands once in the page. */
export function Dialogs() {
  return (
    <>
      {shown.value.map(({ number, content }) => (
        <div key={number}>{content}</div>
      ))}
    </>
  );
}

interface DialogProps {
  title: string;
  size?: 'small' | 'large';
  children?: ComponentChildren;
  buttons: ComponentChildren;
  onSubmit: () => void;
  onDismiss: () => void;
}

export function Dialog({ title, size = 'small', children, buttons, onSubmit, onDismiss }: DialogProps) {
  const element = useRef<HTMLDialogElement>(null);
  useLayoutEffect(() => {
    element.current!.showModal();
    firstControl(element.current!)?.focus();
  }, []);
  return (
    <dialog
      ref={element}
      class={`dialog ${size}`}
      aria-label={title}
      data-testid={testIds.dialog}
      onCancel={(event) => {
        event.preventDefault();
        onDismiss();
      }}
    >
      <form
        onSubmit={(event) => {
          event.preventDefault();
          onSubmit();
        }}
      >
        <h2>{title}</h2>
        <div class="dialog-body">{children}</div>
        <footer>{buttons}</footer>
      </form>
    </dialog>
  );
}

/** What the user will fill in first, or the button that carries on; never one that discards. */
function firstControl(dialog: HTMLElement) {
  const places = ['[autofocus]', '.dialog-body :is(input, select, button)', '[type=submit]'];
  for (const place of places) {
    const control = dialog.querySelector<HTMLElement>(place);
    if (control) return control;
  }
  return undefined;
}

interface TaskDialogProps {
  title: string;
  size?: 'small' | 'large';
  children: ComponentChildren;
  confirm: string;
  canConfirm?: boolean;
  /** The work. The dialog closes when it answers true, and shows a failure. */
  run: (onProgress: (progress: Progress) => void) => Promise<boolean>;
  close: () => void;
}

/** A dialog that carries out a piece of work, and stays until that has succeeded. */
export function TaskDialog({ title, size, children, confirm, canConfirm = true, run, close }: TaskDialogProps) {
  const isRunning = useSignal(false);
  const progress = useSignal<Progress | undefined>(undefined);
  const failure = useSignal<unknown>(undefined);

  async function start() {
    if (isRunning.value || !canConfirm) return;
    isRunning.value = true;
    failure.value = undefined;
    try {
      if (await run((step) => (progress.value = step))) close();
    } catch (reason) {
      failure.value = reason;
    } finally {
      isRunning.value = false;
      progress.value = undefined;
    }
  }

  const dismiss = () => isRunning.value || close();
  return (
    <Dialog
      title={title}
      size={size}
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
          <Button disabled={isRunning.value} onClick={dismiss} testId={testIds.dialogCancel}>
            {text().cancel}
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
