import type { DialogTool } from '../tool';
import { text } from './texts';

export default {
  name: 'recognize-files',
  title: () => text().title,
  icon: 'M6 5.5v-3h11v12h-3M3 5.5h11v12H3zM5.5 9h6M5.5 11.5h6M5.5 14h4',
  place: 'menu',
  order: 30,
  worksWithoutDocument: true,
  open: async () => (await import('./recognize-files-dialog')).showRecognizeFiles(),
} satisfies DialogTool;
