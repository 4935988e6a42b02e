import { whyForbidden } from '../../documents/permissions';
import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'print',
  title: () => text().title,
  icon: 'print',
  place: 'menu',
  order: 15,
  keys: ['Ctrl+P'],
  isInToolbar: true,
  whyOff: (document) => whyForbidden(document, 'print'),
  open: async (document) => (await import('./print-dialog')).showPrintDialog(document!),
} satisfies DialogTool;
