import type { DocumentLine } from '../tools/tool';

export const line = {
  order: 10,
  load: async () => (await import('./signed-line')).SignedLine,
} satisfies DocumentLine;
