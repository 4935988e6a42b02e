import { expect, it, vi } from 'vitest';

const calls: string[] = [];
const targets = ['/locked/a.pdf', '/home/a.pdf'];

vi.mock('../../bridge/printing', () => ({
  validateCapturedPdf: async () => undefined,
  discardPrintCapture: async () => calls.push('discarded'),
  finalizePrintCapture: async ({ target }: { target: string }) => {
    if (target.startsWith('/locked')) throw new Error('File error: Permission denied');
    calls.push(`kept ${target}`);
  },
}));
vi.mock('../../files/file-dialogs', () => ({ choosePdfToWrite: async () => targets.shift() }));
vi.mock('../../files/opening', () => ({
  openFiles: async ([path]: string[]) => calls.push(`opened ${path}`),
}));
vi.mock('../../widgets/confirm', () => ({ choose: async () => 'yes' }));

it('asks again when what was printed could not be written there', async () => {
  const { keepCaptured } = await import('./captured');
  await keepCaptured('/tmp/captured.pdf');
  expect(calls).toEqual(['kept /home/a.pdf', 'opened /home/a.pdf']);
});
