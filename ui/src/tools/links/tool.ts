import { whyNotChanged } from '../../signatures/signed';
import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'links',
  title: () => text().title,
  icon: 'M8.5 11.5a3 3 0 0 0 4.3 0l2.8-2.8a3 3 0 0 0-4.3-4.3l-1 1M11.5 8.5a3 3 0 0 0-4.3 0l-2.8 2.8a3 3 0 0 0 4.3 4.3l1-1',
  place: 'edit',
  order: 20,
  whyOff: whyNotChanged,
  loadPanel: () => import('./links-panel').then((module) => module.LinksPanel),
} satisfies PanelTool;

export const layers = [() => import('./link-layer').then((module) => module.linkLayer)];
