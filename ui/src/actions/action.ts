import type { IconName } from '../widgets/icon';
import { attempt } from '../widgets/notices';

/** Something that people can do with a key. */
export interface Shortcut {
  /** Such as "Ctrl+Shift+S" or "H". Who gets them: see `keys.ts`. */
  keys?: string[];
  isEnabled?: () => boolean;
  run: () => unknown;
}

/** Something that has a button or stands in a menu, with the first of its keys. */
export interface Action extends Shortcut {
  label: () => string;
  icon?: IconName;
}

export function isEnabled(action: Shortcut) {
  return action.isEnabled?.() ?? true;
}

export async function perform(action: Shortcut) {
  if (!isEnabled(action)) return;
  await attempt(action, () => action.run());
}
