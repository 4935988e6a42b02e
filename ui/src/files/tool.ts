import type { DocumentLine } from '../tools/tool';

export const line = {
  order: 5,
  load: async () => (await import('./missing-part-line')).MissingPartLine,
} satisfies DocumentLine;
