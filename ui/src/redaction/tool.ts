import type { Shortcut } from '../actions/action';
import { whyNotChanged } from '../signatures/signed';
import { canUseText } from '../text/text-selection';
import type { DocumentLine, PageAction, PageCommand, PanelTool } from '../tools/tool';
import { text } from './texts';

export default {
  name: 'redact',
  title: () => text().title,
  icon: 'M3 4.5h14M3 8.5h3M14 8.5h3M8 7h4v3H8zM3 12.5h14M3 16h8',
  place: 'protect',
  order: 10,
  whyOff: whyNotChanged,
  loadPanel: async () => (await import('./redact-panel')).RedactPanel,
} satisfies PanelTool;

export const layers = [() => import('./mark-layer').then((module) => module.markLayer)];

export const line = {
  order: 40,
  load: async () => (await import('./marks-line')).MarksLine,
} satisfies DocumentLine;

const markText = {
  name: 'redact',
  label: () => text().markText,
  keys: ['M'],
  isEnabled: () => canUseText(),
  run: async () => (await import('./mark-tool')).markSelectedText(),
} satisfies PageAction;

export const pageActions = [markText];
export const shortcuts: Shortcut[] = [markText];

export const pageCommands: PageCommand[] = [
  {
    name: 'redact-pages',
    label: () => text().markText,
    icon: 'M4 2.5h12v15H4zM7 6h6v8H7z',
    needs: 'pages',
    whyOff: whyNotChanged,
    run: async (document, selected) => (await import('./marks')).markPages(document, selected),
  },
];
