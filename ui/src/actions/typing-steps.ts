import { signal } from '@preact/signals';
import { focusOf } from './keys';

export const steps: Partial<Record<string, 'undo' | 'redo'>> = {
  'ctrl+z': 'undo',
  'ctrl+y': 'redo',
  'ctrl+shift+z': 'redo',
};

const isTakenBack = signal(false);
/** Whether letters can be brought back where people type: there, and only until they go on. */
export const canBringBack = () => isTakenBack.value;
const goOn = () => (isTakenBack.value = false);

/** The web view remembers what was typed, and leaves the keys for it to the program. */
export function stepInTyping(field: EventTarget | null, keys: string) {
  const step = steps[keys];
  if (!step || !field || focusOf(field) !== 'text') return false;
  // It remembers all fields together: nobody means one that was left.
  let changing: EventTarget | null = null;
  const keepOthers = (event: Event) => {
    changing = event.target;
    if (changing !== field) event.preventDefault();
  };
  const isThere = document.queryCommandEnabled(step);
  addEventListener('beforeinput', keepOthers, true);
  document.execCommand(step);
  // One that is gone tells nothing, and its step would stand before those of this one.
  if (isThere && !changing) document.execCommand(step === 'undo' ? 'redo' : 'undo');
  removeEventListener('beforeinput', keepOthers, true);
  if (changing === field) isTakenBack.value = document.queryCommandEnabled('redo');
  for (const end of ['input', 'blur']) field.addEventListener(end, goOn, { once: true });
  return true;
}
