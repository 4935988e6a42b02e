import type { Shortcut } from '../actions/action';
import type { PageCommands } from './layers';
import { commands } from './page-menu';
import {
  activeTool,
  canPlace,
  endOneThing,
  pageCommand,
  pageSelection,
  pointer,
} from './page-tool';
import { currentViewer } from './viewer-view';

const command = <Name extends keyof PageCommands>(name: Name) =>
  currentViewer.value && pageCommand(name);

function onPage({ name, keys }: (typeof commands)[number]): Shortcut {
  const run = () => {
    // What has the focus may be what goes, and the arrows are to scroll afterwards.
    if (name === 'delete' || name === 'cut') currentViewer.value?.focus();
    return command(name)?.();
  };
  return { keys: [keys], isEnabled: () => command(name) !== undefined, run };
}

/** Moves what is selected; with nothing to move, the arrows scroll. */
function arrow(key: string, right: number, down: number): Shortcut[] {
  return [false, true].map((isLarge) => ({
    keys: [isLarge ? `Shift+${key}` : key],
    isEnabled: () => command('move') !== undefined,
    run: () => command('move')?.(right, down, isLarge),
  }));
}

export const shortcuts: Shortcut[] = [
  {
    keys: ['Escape'],
    isEnabled: () => pageSelection.value !== undefined || activeTool.value !== pointer,
    run: endOneThing,
  },
  {
    keys: ['Enter'],
    // On a button of the panel it presses that.
    isEnabled: () => canPlace() && !document.activeElement?.closest('.tool-panel'),
    run: () => {
      const middle = currentViewer.peek()?.middle;
      return middle && activeTool.peek().place?.(middle);
    },
  },
  ...commands.map(onPage),
  ...arrow('ArrowLeft', -1, 0),
  ...arrow('ArrowRight', 1, 0),
  ...arrow('ArrowUp', 0, -1),
  ...arrow('ArrowDown', 0, 1),
];
