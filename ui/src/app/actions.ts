import { activeDocument, showNextDocument } from '../documents/documents';
import type { ZoomMode } from '../documents/open-document';
import { currentViewer } from '../viewer/viewer-view';
import { type Action, isEnabled, perform } from '../actions/action';
import { canBringBack } from '../actions/typing-steps';
import type { MenuEntry } from '../widgets/menu';
import { chooseAndOpen } from '../files/opening';
import { showPreferences } from './preferences';
import { closeDocument, closeWindow } from '../files/closing';
import { save, saveAs } from '../files/saving';
import { focusNextPart } from '../workspace/parts';
import { text } from './texts';

const hasDocument = () => activeDocument.value !== undefined;
/** Not while the pages are being put in order. */
const hasViewer = () => currentViewer.value !== undefined;
const zoomMode = (mode: ZoomMode) => () => currentViewer.value?.setMode(mode);

/**
 * What the frame around the document can do; tools bring actions of their own. The names are also
 * the `data-testid` values.
 */
export const frameActions = {
  open: { label: () => text().openFile, icon: 'folder', keys: ['Ctrl+O'], run: chooseAndOpen },
  save: {
    label: () => text().save,
    icon: 'save',
    keys: ['Ctrl+S'],
    // A change that is under way comes before the saving.
    isEnabled: () =>
      (activeDocument.value?.isUnsaved.value || activeDocument.value?.isBusy.value) ?? false,
    run: () => save(activeDocument.value!),
  },
  'save-as': {
    label: () => text().saveAs,
    keys: ['Ctrl+Shift+S'],
    isEnabled: hasDocument,
    run: () => saveAs(activeDocument.value!),
  },
  close: {
    label: () => text().close,
    keys: ['Ctrl+W'],
    isEnabled: hasDocument,
    run: () => closeDocument(activeDocument.value!),
  },
  undo: {
    label: () => text().undo,
    icon: 'undo',
    keys: ['Ctrl+Z'],
    // What is being typed becomes a step of its own once its field is left.
    isEnabled: () =>
      (activeDocument.value?.canUndo.value || activeDocument.value?.typed.areThere.value) ?? false,
    run: () => activeDocument.value!.undo(),
  },
  redo: {
    label: () => text().redo,
    icon: 'redo',
    keys: ['Ctrl+Y', 'Ctrl+Shift+Z'],
    isEnabled: () => canBringBack() || (activeDocument.value?.canRedo.value ?? false),
    run: () => activeDocument.value!.redo(),
  },
  'zoom-in': {
    label: () => text().zoomIn,
    icon: 'add',
    keys: ['Ctrl++', 'Ctrl+='],
    isEnabled: hasViewer,
    run: () => currentViewer.value?.zoomStep(1),
  },
  'zoom-out': {
    label: () => text().zoomOut,
    icon: 'minus',
    keys: ['Ctrl+-'],
    isEnabled: hasViewer,
    run: () => currentViewer.value?.zoomStep(-1),
  },
  'actual-size': {
    label: () => text().actualSize,
    keys: ['Ctrl+0'],
    isEnabled: hasViewer,
    run: zoomMode(1),
  },
  'fit-width': {
    label: () => text().fitWidth,
    icon: 'fitWidth',
    isEnabled: hasViewer,
    run: zoomMode('width'),
  },
  'fit-page': {
    label: () => text().fitPage,
    icon: 'fitPage',
    isEnabled: hasViewer,
    run: zoomMode('page'),
  },
  'next-tab': { label: () => text().nextTab, keys: ['Ctrl+Tab'], run: () => showNextDocument(1) },
  'previous-tab': {
    label: () => text().previousTab,
    keys: ['Ctrl+Shift+Tab'],
    run: () => showNextDocument(-1),
  },
  'next-part': { label: () => text().nextPart, keys: ['F6'], run: () => focusNextPart(1) },
  'previous-part': {
    label: () => text().previousPart,
    keys: ['Shift+F6'],
    run: () => focusNextPart(-1),
  },
  menu: {
    label: () => text().menu,
    keys: ['F10'],
    run: () => document.querySelector<HTMLElement>('[data-testid=menu]')?.click(),
  },
  fullscreen: {
    label: () => text().fullscreen,
    keys: ['F11'],
    run: () => window.orvan.shell.toggleFullscreen(),
  },
  quit: { label: () => text().quit, keys: ['Ctrl+Q'], run: closeWindow },
  preferences: { label: () => text().preferences, icon: 'settings', run: showPreferences },
} satisfies Record<string, Action>;

export type ActionName = keyof typeof frameActions;

export function performNamed(name: ActionName) {
  return perform(frameActions[name]);
}

export function menuEntry(name: ActionName, checked?: boolean): MenuEntry {
  const action: Action = frameActions[name];
  return {
    label: action.label(),
    icon: action.icon,
    keys: action.keys?.[0],
    disabled: !isEnabled(action),
    checked,
    testId: name,
    run: () => void perform(action),
  };
}
