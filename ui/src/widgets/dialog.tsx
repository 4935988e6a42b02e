import { signal } from '@preact/signals';
import type { ComponentChildren, VNode } from 'preact';
import { useId, useLayoutEffect, useRef } from 'preact/hooks';

const shown = signal<readonly VNode[]>([]);
let lastNumber = 0;

/** Shows a dialog and answers what it was closed with; nothing if it was dismissed. */
export function showDialog<Answer>(
  render: (close: (answer?: Answer) => void) => VNode,
): Promise<Answer | undefined> {
  return new Promise((resolve) => {
    const close = (answer?: Answer) => {
      shown.value = shown.value.filter((other) => other !== dialog);
      resolve(answer);
    };
    const dialog = <div key={++lastNumber}>{render(close)}</div>;
    shown.value = [...shown.value, dialog];
  });
}

export function isDialogOpen() {
  return document.querySelector('dialog[open]') !== null;
}

/** Where dialogs appear; stands once in the page. */
export const Dialogs = () => <>{shown.value}</>;

interface DialogProps {
  title: string;
  size?: 'small' | 'large';
  children?: ComponentChildren;
  buttons: ComponentChildren;
  /** Out of sight, with all that was entered, until it is wanted again. */
  isHidden?: boolean;
  onSubmit: () => void;
  onDismiss: () => void;
}

export function Dialog(props: DialogProps) {
  const { title, size = 'small', children, buttons, isHidden = false, onSubmit, onDismiss } = props;
  const element = useRef<HTMLDialogElement>(null);
  const id = useId();
  useLayoutEffect(() => {
    if (isHidden) return;
    const dialog = element.current!;
    dialog.showModal();
    const control = firstControl(dialog);
    // Of the dialog itself, screen readers say nothing.
    const isQuestion = !dialog.querySelector('.dialog-body :is(input, select, textarea, button)');
    control?.setAttribute('aria-describedby', isQuestion ? `${id}-title ${id}-body` : `${id}-title`);
    control?.focus();
    // Only one that is closed gives the focus back to where it was.
    return () => dialog.close();
  }, [isHidden]);
  return (
    <dialog
      ref={element}
      class={`dialog ${size}`}
      aria-labelledby={`${id}-title`}
      data-testid="dialog"
      onCancel={(event) => {
        event.preventDefault();
        onDismiss();
      }}
      onKeyDown={(event) => {
        keepTabInside(event);
        if (isStillHeld(event)) return event.preventDefault();
        leadOnWithEnter(event);
        confirmWithEnter(event);
      }}
    >
      <form
        onSubmit={(event) => {
          event.preventDefault();
          const wrong = event.currentTarget.querySelector<HTMLElement>('[aria-invalid=true]');
          if (wrong) wrong.focus();
          else onSubmit();
        }}
      >
        <h2 id={`${id}-title`}>{title}</h2>
        <div id={`${id}-body`} class="dialog-body in-column">{children}</div>
        <footer class="in-row">{buttons}</footer>
      </form>
    </dialog>
  );
}

/** The Enter that opened the dialog does not answer it as well. */
const isStillHeld = ({ key, repeat, target }: KeyboardEvent) =>
  key === 'Enter' && repeat && !(target instanceof HTMLTextAreaElement);

/** From the last control to the first: the web view would take the focus out of the dialog. */
function keepTabInside(event: KeyboardEvent & { currentTarget: HTMLElement }) {
  // With Shift, the web view has no name for the Tab key.
  if (event.code !== 'Tab' || event.defaultPrevented) return;
  const all = 'input:not([type=radio]:not(:checked)), select, textarea, button, a[href], [tabindex="0"]';
  const controls = [...event.currentTarget.querySelectorAll<HTMLElement>(all)].filter(
    (control) => !control.matches(':disabled') && control.checkVisibility(),
  );
  const [from, to] = event.shiftKey ? [controls[0], controls.at(-1)] : [controls.at(-1), controls[0]];
  if (document.activeElement !== from) return;
  event.preventDefault();
  to?.focus();
}

/** To the next field that is empty, as long as the dialog cannot carry on without it. */
function leadOnWithEnter({ key, target, currentTarget }: KeyboardEvent & { currentTarget: HTMLElement }) {
  if (key !== 'Enter' || !currentTarget.querySelector('[type=submit]:disabled')) return;
  const fields = [...currentTarget.querySelectorAll<HTMLInputElement>('.field input:not([type=radio])')];
  const index = fields.indexOf(target as HTMLInputElement);
  if (index >= 0) fields.slice(index + 1).find((field) => field.value === '')?.focus();
}

/**
 * Also from a list, which opens with the space bar, and after a click beside the fields. A dialog
 * that begins on "Cancel" goes back there instead.
 */
function confirmWithEnter(event: KeyboardEvent & { currentTarget: HTMLElement }) {
  const { key, target, currentTarget } = event;
  if (key !== 'Enter' || !(target === currentTarget || target instanceof HTMLSelectElement)) return;
  event.preventDefault();
  const cancel = currentTarget.querySelector<HTMLElement>('footer [autofocus]:not([type=submit])');
  if (cancel) cancel.focus();
  else currentTarget.querySelector<HTMLElement>('[type=submit]')?.click();
}

/** What the user will fill in first, or the button that carries on; never one that discards. */
function firstControl(dialog: HTMLElement) {
  const places = [
    '[autofocus]',
    '.dialog-body :is(input:not([type=radio]:not(:checked)), select, button)',
    '[type=submit]',
  ];
  for (const place of places) {
    const control = dialog.querySelector<HTMLElement>(place);
    if (control) return control;
  }
  return undefined;
}
