import { frameActions } from '../app/actions';
import { focusPageField } from '../app/page-field';
import { toolShortcuts, tools } from '../tools/tool';
import { endOneThing } from '../viewer/page-tool';
import { currentViewer } from '../viewer/viewer-view';
import { isDialogOpen } from '../widgets/dialog';
import { canCloseLine, closeLastLine } from '../widgets/strip-line';
import { focusPages } from '../workspace/keep-focus';
import { moveInList } from '../workspace/parts';
import { openToolPanel } from '../workspace/places';
import { canUse, useTool } from '../workspace/use-tool';
import { type Shortcut, isEnabled, perform } from './action';
import { combinationOf, focusOf, isForWindow, keepsKeys } from './keys';
import { stepInTyping } from './typing-steps';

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

/** In the order in which they are asked. */
function allShortcuts(): Shortcut[] {
  const ofTools = tools().map((tool) => ({
    keys: tool.keys,
    isEnabled: () => canUse(tool),
    run: () => useTool(tool),
  }));
  return [...toolShortcuts(), ...ofTools, ...Object.values(frameActions), ...pageShortcuts];
}

export function handleKeys(event: KeyboardEvent) {
  if (event.defaultPrevented) return;
  const keys = combinationOf(event);
  if (stepInTyping(event.target, keys)) return event.preventDefault();
  const step = ({ arrowdown: 1, arrowup: -1 } as const)[keys];
  if (step && moveInList(event.target, step)) return event.preventDefault();
  if (isDialogOpen()) return;
  const focus = focusOf(event.target);
  if (keepsKeys(focus, keys)) return;
  if (keys === 'escape' && isAwayFromPage(event.target, focus === 'text')) {
    event.preventDefault();
    return focusPages();
  }
  const sharing = allShortcuts().filter((shortcut) => hasKeys(shortcut, keys));
  const shortcut = sharing.find(isEnabled);
  // The web view has uses of its own for some keys, such as printing its page. With nothing to copy it
  // would empty the clipboard.
  const hasNothing = keys === 'ctrl+c' && getSelection()?.isCollapsed !== false;
  if (shortcut || hasNothing || (sharing.length > 0 && isForWindow(keys))) event.preventDefault();
  if (shortcut) void perform(shortcut);
}

/** Escape first leads back to the page; only there does it end what goes on. */
function isAwayFromPage(target: EventTarget | null, isTyping: boolean) {
  return isTyping || (target instanceof Element && target.closest('.side-panel, .form-field') !== null);
}

function hasKeys({ keys = [] }: Shortcut, combination: string) {
  return keys.some((one) => one.toLowerCase() === combination);
}
