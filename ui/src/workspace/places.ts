import { computed, signal } from '@preact/signals';

// What stands beside the document. Kept for all documents, as people set up their window once.

const narrow = matchMedia('(max-width: 1100px)');
export const isNarrow = signal(narrow.matches);
narrow.addEventListener('change', () => (isNarrow.value = narrow.matches));

/** In CSS pixels, as workspace.css has them. */
const railWidth = 76;
const panelWidth = 300;
/** In which a page is easily read. */
const readingWidth = 820;

const both = matchMedia(`(min-width: ${2 * railWidth + 2 * panelWidth + readingWidth}px)`);
const hasRoomForBoth = signal(both.matches);
both.addEventListener('change', () => (hasRoomForBoth.value = both.matches));

/** The name of the tool whose panel is open. */
export const openToolPanel = signal<string | undefined>(undefined);

/** Unless another one has taken its place. */
export function closeToolPanel(name: string) {
  if (openToolPanel.peek() === name) openToolPanel.value = undefined;
}

const chosenTab = signal<string | undefined>('pages');

/** Unless both have room, the left side makes way for a tool, and comes back afterwards. */
export const openTab = computed(() =>
  openToolPanel.value !== undefined && !hasRoomForBoth.value ? undefined : chosenTab.value,
);

export function showTab(name: string | undefined) {
  chosenTab.value = name;
  if (name && !hasRoomForBoth.peek()) openToolPanel.value = undefined;
}

/** The pages take the place of the viewer, to be put in order. */
export const isPagesPanelLarge = signal(false);

const widthKey = 'side-width';
const narrowest = 160;
const widest = 640;

/** Of the left side, whatever it shows, in CSS pixels. */
export const sideWidth = signal(Number(localStorage.getItem(widthKey)) || panelWidth);

export function setSideWidth(width: number) {
  sideWidth.value = Math.min(Math.max(width, narrowest), widest);
  localStorage.setItem(widthKey, String(sideWidth.value));
}

/** What is left for the pages when all panels are open that have room together. */
export function widthBesidePanels() {
  const side = sideWidth.peek();
  const panels = hasRoomForBoth.peek() ? side + panelWidth : Math.max(side, panelWidth);
  return innerWidth - 2 * railWidth - panels;
}
