import { focusPageField } from '../app/page-field';
import { type PageCommands, endOneThing, pageCommand } from '../viewer/page-tool';
import { currentViewer } from '../viewer/viewer-view';
import { openToolPanel } from '../workspace/places';
import type { Shortcut } from './action';

function shortcut(keys: string[], name: Exclude<keyof PageCommands, 'move'>): Shortcut {
  return {
    keys,
    isEnabled: () => pageCommand(name) !== undefined,
    run: () => pageCommand(name)!(),
  };
}

/** Moves what is selected on the page; without a selection, arrows scroll. */
function arrow(key: string, right: number, down: number): Shortcut[] {
  const withShift = (isLarge: boolean): Shortcut => ({
    keys: [isLarge ? `Shift+${key}` : key],
    isEnabled: () => pageCommand('move') !== undefined,
    run: () => pageCommand('move')!(right, down, isLarge),
  });
  return [withShift(false), withShift(true)];
}

/** What keys do on the pages, whichever tool is in use there. */
export const pageShortcuts: Shortcut[] = [
  shortcut(['Ctrl+A'], 'selectAll'),
  shortcut(['Ctrl+C'], 'copy'),
  shortcut(['Ctrl+X'], 'cut'),
  shortcut(['Ctrl+V'], 'paste'),
  shortcut(['Ctrl+D'], 'duplicate'),
  shortcut(['Delete'], 'delete'),
  ...arrow('ArrowLeft', -1, 0),
  ...arrow('ArrowRight', 1, 0),
  ...arrow('ArrowUp', 0, -1),
  ...arrow('ArrowDown', 0, 1),
  { keys: ['Ctrl+L'], run: focusPageField },
  { keys: ['Home', 'Ctrl+Home'], run: () => currentViewer.value?.goToPage(0) },
  { keys: ['End', 'Ctrl+End'], run: () => currentViewer.value?.goToEnd() },
  { keys: ['PageUp'], run: () => currentViewer.value?.scrollByScreen(-1) },
  { keys: ['PageDown'], run: () => currentViewer.value?.scrollByScreen(1) },
  {
    keys: ['Escape'],
    isEnabled: () => currentViewer.value !== undefined,
    run: () => endOneThing() || (openToolPanel.value = undefined),
  },
];
