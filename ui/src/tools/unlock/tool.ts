import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'unlock',
  title: () => text().title,
  icon: 'unlock',
  place: 'protect',
  order: 40,
  worksWithoutDocument: true,
  open: async (document) => (await import('./unlock-dialog')).startUnlocking(document),
} satisfies DialogTool;
