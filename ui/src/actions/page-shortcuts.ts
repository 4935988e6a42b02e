import { focusPageField } from '../app/page-field';
import { endOneThing } from '../viewer/page-tool';
import { currentViewer } from '../viewer/viewer-view';
import { canCloseLine, closeLastLine } from '../widgets/strip-line';
import { openToolPanel } from '../workspace/places';
import type { Shortcut } from './action';

/** What keys do on the pages when nothing there has use for them: see `viewer/tool.ts` for the others. */
export const pageShortcuts: Shortcut[] = [
  { keys: ['Ctrl+L'], run: focusPageField },
  { keys: ['Home', 'Ctrl+Home'], run: () => currentViewer.value?.goToPage(0) },
  { keys: ['End', 'Ctrl+End'], run: () => currentViewer.value?.goToEnd() },
  { keys: ['PageUp'], run: () => currentViewer.value?.scrollByScreen(-1) },
  { keys: ['PageDown'], run: () => currentViewer.value?.scrollByScreen(1) },
  {
    keys: ['Escape'],
    isEnabled: () => currentViewer.value !== undefined || canCloseLine(),
    run: () => endOneThing() || closeLastLine() || (openToolPanel.value = undefined),
  },
];
