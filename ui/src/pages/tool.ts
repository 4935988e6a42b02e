import type { SideTab } from '../tools/tool';
import { PagesPanel } from './pages-panel';
import { text } from './texts';

export const tab = {
  name: 'pages',
  title: () => text().pages,
  icon: 'M3 3h6v6H3zM11 3h6v6h-6zM3 11h6v6H3zM11 11h6v6h-6z',
  order: 10,
  // Part of every start, so it is there at once.
  loadPanel: async () => PagesPanel,
} satisfies SideTab;
