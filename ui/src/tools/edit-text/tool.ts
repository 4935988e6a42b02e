import { whyNotChanged } from '../../signatures/signed';
import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'edit-text',
  title: () => text().title,
  icon: 'text',
  place: 'edit',
  order: 10,
  whyOff: whyNotChanged,
  loadPanel: () => import('./edit-panel').then((module) => module.EditPanel),
} satisfies PanelTool;
