import type { Preferences } from '../tool';

export const preferences = {
  order: 90,
  load: () => import('./update-field').then((module) => module.UpdateField),
} satisfies Preferences;
