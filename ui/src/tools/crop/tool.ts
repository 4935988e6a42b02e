import { whyNotChanged } from '../../signatures/signed';
import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'crop',
  title: () => text().title,
  icon: 'crop',
  place: 'edit',
  order: 50,
  whyOff: whyNotChanged,
  loadPanel: () => import('./crop-panel').then((module) => module.CropPanel),
} satisfies PanelTool;
