import { whyNotChanged } from '../../signatures/signed';
import type { PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'watermark',
  title: () => text().title,
  icon: 'M5 2.5h6.5L15 6v11.5H5zM7.5 14l5-5M7.5 10.5l2-2M10.5 14.5l2-2',
  place: 'edit',
  order: 60,
  whyOff: whyNotChanged,
  loadPanel: () => import('./watermark-panel').then((module) => module.WatermarkPanel),
} satisfies PanelTool;
