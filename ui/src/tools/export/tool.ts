import { whyForbidden } from '../../documents/permissions';
import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'export',
  title: () => text().title,
  icon: 'exportTo',
  place: 'convert',
  order: 20,
  whyOff: (document) => whyForbidden(document, 'copy'),
  open: async (document) => (await import('./export-dialog')).showExportDialog(document!),
} satisfies DialogTool;
