import { whyNotChanged } from '../../signatures/signed';
import type { DocumentLine, PanelTool } from '../tool';
import { text } from './texts';

export default {
  name: 'header-footer',
  title: () => text().title,
  icon: 'M4 2.5h12v15H4zM6.5 5.5h7M6.5 14.5h3M12.5 14.5h1',
  place: 'edit',
  order: 70,
  whyOff: whyNotChanged,
  loadPanel: () => import('./header-footer-panel').then((module) => module.HeaderFooterPanel),
} satisfies PanelTool;

export const line = {
  order: 45,
  load: async () => (await import('./old-numbers-line')).OldNumbersLine,
} satisfies DocumentLine;
