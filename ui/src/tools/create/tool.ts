import { pictureFilter, pictureKinds } from '../../files/file-dialogs';
import type { DialogTool, FileOpener } from '../tool';
import { text } from './texts';

export default {
  name: 'create',
  title: () => text().title,
  icon: 'blankPage',
  place: 'menu',
  order: 10,
  keys: ['Ctrl+N'],
  worksWithoutDocument: true,
  open: async () => (await import('./create-dialog')).showCreateDialog(),
} satisfies DialogTool;

export const opener: FileOpener = {
  title: () => pictureFilter().name,
  extensions: pictureKinds,
  open: async (paths) => (await import('./picture')).openPictures(paths),
};
