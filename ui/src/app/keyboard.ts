import { currentViewer } from '../viewer/viewer-view';
import { isDialogOpen } from '../widgets/dialog';
import { type Action, type ActionName, actions, perform } from './actions';

const actionOfKeys = new Map(
  Object.entries(actions as Record<string, Action>).flatMap(([name, { keys = [] }]) =>
    keys.map((combination) => [combination.toLowerCase(), name as ActionName] as const),
  ),
);

const pageKeys: Record<string, () => void> = {
  home: () => currentViewer.value?.goToPage(0),
  end: () => currentViewer.value?.goToPage(Infinity),
  'ctrl+home': () => currentViewer.value?.goToPage(0),
  'ctrl+end': () => currentViewer.value?.goToPage(Infinity),
  pageup: () => currentViewer.value?.scrollByScreen(-1),
  pagedown: () => currentViewer.value?.scrollByScreen(1),
};

function combinationOf(event: KeyboardEvent) {
  // With Shift, the web view has no name for the Tab key.
  const key = event.code === 'Tab' ? 'tab' : event.key.toLowerCase();
  // The plus sign needs Shift on some keyboards and not on others.
  const shift = event.shiftKey && key !== '+' && key !== '=' ? 'shift+' : '';
  return `${event.ctrlKey ? 'ctrl+' : ''}${event.altKey ? 'alt+' : ''}${shift}${key}`;
}

function isTyping(target: EventTarget | null) {
  return target instanceof HTMLElement && target.matches('input, textarea, select');
}

/** Keys that a text field needs for itself while somebody types. */
const editingActions = new Set<ActionName | undefined>(['undo', 'redo']);

export function handleKeys(event: KeyboardEvent) {
  if (event.defaultPrevented || isDialogOpen()) return;
  const combination = combinationOf(event);
  const action = actionOfKeys.get(combination);
  const typing = isTyping(event.target);
  if (action && !(typing && editingActions.has(action))) {
    event.preventDefault();
    void perform(action);
  } else if (!typing && pageKeys[combination]) {
    event.preventDefault();
    pageKeys[combination]();
  }
}
