import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'hidden-information',
  title: () => text().title,
  icon: 'M2.5 10s3-5 7.5-5 7.5 5 7.5 5-3 5-7.5 5-7.5-5-7.5-5zM10 7.8a2.2 2.2 0 1 0 .01 0zM3.5 16.5l13-13',
  place: 'protect',
  order: 20,
  open: async (document) => (await import('./hidden-dialog')).showHiddenInformation(document!),
} satisfies DialogTool;
