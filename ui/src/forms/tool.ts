import type { OpenDocument } from '../documents/open-document';
import { whyNotChanged } from '../signatures/signed';
import type { DialogTool, DocumentLine } from '../tools/tool';
import { fieldsOf } from './fields';
import { text } from './texts';

function whyNotReset(document: OpenDocument) {
  const listing = fieldsOf(document).listing.value;
  if (!listing?.fields.length) return text().noForm;
  return whyNotChanged(document, 'fillForms') ?? (listing.isXfa ? text().isXfa : undefined);
}

export default {
  name: 'reset-form',
  title: () => text().reset,
  icon: 'undo',
  place: 'forms',
  order: 90,
  worksWithoutDocument: false,
  whyOff: whyNotReset,
  open: async (document) => (await import('./reset')).askToReset(document!),
} satisfies DialogTool;

export const line = {
  order: 20,
  load: async () => (await import('./form-line')).FormLine,
} satisfies DocumentLine;

export const layers = [() => import('./field-layer').then((module) => module.fieldLayer)];
