import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'combine',
  title: () => text().title,
  icon: 'combine',
  place: 'menu',
  order: 20,
  worksWithoutDocument: true,
  open: async (document) => (await import('./combine-dialog')).showCombineDialog(document),
} satisfies DialogTool;
