import type { OpenDocument } from '../../documents/open-document';
import { fieldsOf } from '../../forms/fields';
import { whyNotChanged } from '../../signatures/signed';
import type { PanelTool } from '../tool';
import { text } from './texts';

function whyNotPrepared(document: OpenDocument) {
  const isXfa = fieldsOf(document).listing.value?.isXfa;
  return whyNotChanged(document) ?? whyNotChanged(document, 'annotate') ?? (isXfa ? text().isXfa : undefined);
}

export default {
  name: 'prepare-form',
  title: () => text().title,
  icon: 'form',
  place: 'forms',
  order: 10,
  whyOff: whyNotPrepared,
  loadPanel: () => import('./form-panel').then((module) => module.FormPanel),
} satisfies PanelTool;
