import type { SideTab } from '../tool';
import { text } from './texts';

export const tab = {
  name: 'bookmarks',
  title: () => text().title,
  icon: 'M5.5 3h9v14L10 13.2 5.5 17z',
  order: 20,
  loadPanel: async () => (await import('./bookmarks-panel')).BookmarksPanel,
} satisfies SideTab;
