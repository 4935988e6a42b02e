import { expect, it, vi } from 'vitest';
import { lockedFiles, openFiles } from './opening';

const asked = vi.hoisted((): unknown[] => []);
vi.mock('../bridge/documents', () => ({
  openPdf: async () => {
    throw Object.assign(new Error('locked'), { code: 'PasswordRequired' });
  },
  cancelOpen: async () => undefined,
  isFileReplaced: async () => false,
}));
vi.mock('../widgets/dialog', () => ({
  Dialog: () => null,
  isDialogOpen: () => asked.length > 0,
  showDialog: (render: unknown) => new Promise(() => asked.push(render)),
}));

it('asks once for the password of a file that is opened again meanwhile', async () => {
  void openFiles(['/a.pdf']);
  await vi.waitFor(() => expect(lockedFiles.value).toHaveLength(1));
  await openFiles(['/a.pdf']);
  expect(asked).toHaveLength(1);
});
