import { whyNotChanged } from '../../signatures/signed';
import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'prepare-form',
  title: () => text().title,
  icon: 'form',
  place: 'forms',
  order: 10,
  whyOff: whyNotChanged,
  loadPanel: () => import('./form-panel').then((module) => module.FormPanel),
} satisfies PanelTool;
