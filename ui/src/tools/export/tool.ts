import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'export',
  title: () => text().title,
  icon: 'exportTo',
  place: 'convert',
  order: 20,
  worksWithoutDocument: false,
  open: async (document) => (await import('./export-dialog')).showExportDialog(document!),
} satisfies DialogTool;
