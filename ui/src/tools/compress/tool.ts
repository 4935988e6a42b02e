import { whyNotRewritten } from '../../signatures/signed';
import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'compress',
  title: () => text().title,
  icon: 'compress',
  place: 'convert',
  order: 30,
  worksWithoutDocument: true,
  whyOff: whyNotRewritten,
  open: async (document) => (await import('./compress-dialog')).startCompressing(document),
} satisfies DialogTool;
