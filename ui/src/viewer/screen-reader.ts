import { signal } from '@preact/signals';

/** Whether a screen reader is in use. It reads on only to words that are there, on pages far away too. */
export const hasScreenReader = signal(false);

/** Who comes from another window or tab is told where they are: the web view tells it of a new focus only. */
export async function tellPlaceAgain(place = document.activeElement) {
  // People may start one at any time.
  hasScreenReader.value = await window.orvan.shell.isHeard();
  if (!hasScreenReader.peek() || !document.hasFocus() || place !== document.activeElement) return;
  if (!(place instanceof HTMLElement)) return;
  place.blur();
  place.focus({ preventScroll: true });
}
