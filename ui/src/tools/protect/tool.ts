import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'protect',
  title: () => text().title,
  icon: 'lock',
  place: 'protect',
  order: 30,
  worksWithoutDocument: false,
  open: async (document) => (await import('./protect-dialog')).showProtectDialog(document!),
} satisfies DialogTool;
