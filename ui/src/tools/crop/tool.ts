import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'crop',
  title: () => text().title,
  icon: 'crop',
  place: 'edit',
  order: 50,
  loadPanel: () => import('./crop-panel').then((module) => module.CropPanel),
} satisfies PanelTool;
