import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'sign',
  title: () => text().title,
  icon: 'signature',
  place: 'sign',
  order: 10,
  whyOff: ({ encrypted }) => (encrypted ? text().isProtected : undefined),
  loadPanel: async () => (await import('./sign-panel')).SignPanel,
} satisfies PanelTool;
