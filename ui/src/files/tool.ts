import type { DocumentLine } from '../tools/tool';

export const line = {
  order: 5,
  load: async () => (await import('./cut-off-line')).CutOffLine,
} satisfies DocumentLine;
