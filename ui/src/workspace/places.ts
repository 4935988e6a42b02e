import { computed, signal } from '@preact/signals';

// What stands beside the document. Kept for all documents, as people set up their window once.

const narrow = matchMedia('(max-width: 1100px)');
export const isNarrow = signal(narrow.matches);
narrow.addEventListener('change', () => (isNarrow.value = narrow.matches));

/** In CSS pixels, as workspace.css has them. */
export const railWidth = 76;
export const panelWidth = 300;
/** In which a page is easily read. */
const readingWidth = 820;

const both = matchMedia(`(min-width: ${2 * railWidth + 2 * panelWidth + readingWidth}px)`);
const hasRoomForBoth = signal(both.matches);
both.addEventListener('change', () => (hasRoomForBoth.value = both.matches));

/** What is left for the pages when all panels are open that have room together. */
export function widthBesidePanels() {
  return innerWidth - 2 * railWidth - (hasRoomForBoth.peek() ? 2 : 1) * panelWidth;
}

/** The name of the tool whose panel is open. */
export const openToolPanel = signal<string | undefined>(undefined);

/** Unless another one has taken its place. */
export function closeToolPanel(name: string) {
  if (openToolPanel.peek() === name) openToolPanel.value = undefined;
}

const chosenTab = signal<string | undefined>('pages');
/** The tool beside which the left side was asked for although there is little room. */
const keptBeside = signal<string | undefined>(undefined);

/** Unless both have room, the left side makes room for a tool, and comes back afterwards. */
export const openTab = computed(() => {
  const tool = openToolPanel.value;
  const isFolded = !hasRoomForBoth.value && tool !== undefined && keptBeside.value !== tool;
  return isFolded ? undefined : chosenTab.value;
});

export function showTab(name: string | undefined) {
  chosenTab.value = name;
  keptBeside.value = hasRoomForBoth.value ? undefined : openToolPanel.value;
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
