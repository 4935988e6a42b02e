import { effect, untracked } from '@preact/signals';
import type { Shortcut } from '../actions/action';
import { activeDocument } from '../documents/documents';
import type { DocumentLine, SideTab } from '../tools/tool';
import { isPagesPanelLarge, openTab } from '../workspace/places';
import { searchIn } from './search';
import { text } from './texts';

const search = () => activeDocument.value && searchIn(activeDocument.value);

function open(field: 'words' | 'replacement') {
  // The places are shown where the document is read.
  isPagesPanelLarge.value = false;
  return search()?.open(field);
}

function step(direction: 1 | -1) {
  isPagesPanelLarge.value = false;
  return search()?.goOn(direction);
}

const hasDocument = () => search() !== undefined;

export const shortcuts: Shortcut[] = [
  { keys: ['Ctrl+F'], isEnabled: hasDocument, run: () => open('words') },
  { keys: ['Ctrl+H'], isEnabled: hasDocument, run: () => open('replacement') },
  { keys: ['F3', 'Ctrl+G'], isEnabled: hasDocument, run: () => step(1) },
  { keys: ['Shift+F3', 'Ctrl+Shift+G'], isEnabled: hasDocument, run: () => step(-1) },
  {
    keys: ['Escape'],
    isEnabled: () => search()?.isOpen.value ?? false,
    run: () => search()!.close(),
  },
];

// Not with its list, which comes a moment later: people type on at once.
effect(() => {
  const shown = openTab.value === 'search' ? search() : undefined;
  if (shown) untracked(() => void shown.open());
});

/** Directly above the pages. */
export const line = {
  order: 90,
  load: async () => (await import('./search-bar')).SearchBar,
} satisfies DocumentLine;

export const tab = {
  name: 'search',
  title: () => text().title,
  icon: 'search',
  order: 20,
  loadPanel: async () => (await import('./search-list')).SearchList,
} satisfies SideTab;

export const layers = [() => import('./search-marks').then((module) => module.searchMarks)];
