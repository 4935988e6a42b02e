import type { FileOpener, Preferences } from '../tool';
import { text } from './texts';

export const opener = {
  title: () => text().files,
  extensions: ['doc', 'docx', 'xls', 'xlsx', 'ppt', 'pptx', 'rtf'],
  open: async (paths) => (await import('./opening')).openOfficeFiles(paths),
} satisfies FileOpener;

export const preferences = {
  order: 50,
  async load() {
    const { EngineField, askForEngine } = await import('./engine-field');
    await askForEngine();
    return EngineField;
  },
} satisfies Preferences;
