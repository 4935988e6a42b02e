import { signal } from '@preact/signals';

/** Whether a screen reader is in use. It reads on only to words that are there, on pages far away too. */
export const isHeard = signal(false);

/** People may start one at any time. */
export async function askWhetherHeard() {
  isHeard.value = await window.orvan.shell.isHeard();
}
