import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'properties',
  title: () => text().title,
  icon: 'info',
  place: 'edit',
  order: 90,
  loadPanel: () => import('./properties-panel').then((module) => module.PropertiesPanel),
} satisfies PanelTool;
