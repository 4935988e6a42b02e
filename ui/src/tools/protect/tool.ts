import { whyNotChanged } from '../../signatures/signed';
import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'protect',
  title: () => text().title,
  icon: 'lock',
  place: 'protect',
  order: 30,
  whyOff: (document) => whyNotChanged(document, 'all'),
  open: async (document) => (await import('./protect-dialog')).showProtectDialog(document!),
} satisfies DialogTool;
