// Who gets a key. What has the focus comes first: a listener there that calls `preventDefault`, and
// the keys that a text field or a list needs for itself. The rest belongs to the window's actions.
// Where several share a key, the first that is enabled gets it, those of tools before the window's
// own: so Escape ends one thing at a time.

/** What has the focus, by its use of keys. */
export type Focus = 'text' | 'list' | 'other';

// The letters of the same keys on the two Serbian keyboards: Ctrl+С saves as Ctrl+S does.
const cyrillic = 'љњертзуиопасдфгхјклѕџцвбнм';
const latin = 'qwertzuiopasdfghjklyxcvbnm';

export const modifiers = ['Control', 'Alt', 'AltGraph', 'Shift', 'Meta', 'CapsLock'];

/** In lower case, such as "ctrl+shift+s". */
export function combinationOf(
  event: Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'altKey' | 'shiftKey'>,
) {
  // With Shift, the web view has no name for the Tab key.
  const typed = event.code === 'Tab' ? 'tab' : event.key.toLowerCase();
  const key = latin[cyrillic.indexOf(typed)] ?? typed;
  // The plus sign needs Shift on some keyboards and not on others.
  const shift = event.shiftKey && key !== '+' && key !== '=' ? 'shift+' : '';
  return `${event.ctrlKey ? 'ctrl+' : ''}${event.altKey ? 'alt+' : ''}${shift}${key}`;
}

/** What stands for the right button. */
export function asksForMenu(event: KeyboardEvent) {
  return ['contextmenu', 'shift+f10'].includes(combinationOf(event));
}

const listRoles = ['listbox', 'tree', 'treegrid', 'grid', 'menu', 'tablist', 'radiogroup', 'slider'];
// Who fills in a form goes on typing in a tick box, and means no tool with it.
const lists = [
  'select',
  '[type=radio]',
  '[type=range]',
  '[data-layer=fields] *',
  ...listRoles.map((role) => `[role=${role}] *, [role=${role}]`),
];
const textFields = 'input:not([type=checkbox], [type=radio], [type=range]), textarea, [contenteditable]';

export function focusOf(target: EventTarget | null): Focus {
  if (!(target instanceof Element)) return 'other';
  if (target.matches(textFields)) return 'text';
  return target.matches(lists.join()) ? 'list' : 'other';
}

/** Without Ctrl and Alt, except for Escape and F1 to F12. */
const isPlain = (keys: string) => !/^(ctrl|alt)\+|escape$|f\d+$/.test(keys);
const onSelection = /^ctrl\+([acxvd]|home|end|arrow\w+|delete|backspace|enter)$/;
const onTyping = /^ctrl\+(z|y|shift\+z|shift\+arrow\w+)$/;

/** Whether the keys are for the program and never for what the web view would do with them. */
export function isForWindow(keys: string) {
  return !isPlain(keys) && !onSelection.test(keys);
}

/** Whether what has the focus needs the keys for itself, be it to type or to move in a list. */
export function keepsKeys(focus: Focus, keys: string) {
  if (focus === 'other') return false;
  return isPlain(keys) || onSelection.test(keys) || (focus === 'text' && onTyping.test(keys));
}

/**
 * For `keydown`: what these keys do in their place, and nowhere else then. "Enter" is also that with others,
 * unless there is a "Ctrl+Enter".
 */
export const onKeys = (acts: Partial<Record<string, () => unknown>>) => (event: KeyboardEvent) => {
  const act = (event.ctrlKey && acts[`Ctrl+${event.key}`]) || acts[event.key];
  if (!act) return;
  event.preventDefault();
  act();
};
