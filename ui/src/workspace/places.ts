import { computed, signal } from '@preact/signals';

// What stands beside the document. Kept for all documents, as people set up their window once.

const narrow = matchMedia('(max-width: 1100px)');
export const isNarrow = signal(narrow.matches);
narrow.addEventListener('change', () => (isNarrow.value = narrow.matches));

/** The name of the tool whose panel is open. */
export const openToolPanel = signal<string | undefined>(undefined);

/** Unless another one has taken its place. */
export function closeToolPanel(name: string) {
  if (openToolPanel.peek() === name) openToolPanel.value = undefined;
}

const chosenTab = signal<string | undefined>('pages');
/** The tool beside which the left side was asked for although there is little room. */
const keptBeside = signal<string | undefined>(undefined);

/** In a narrow window the left side makes room for a tool, and comes back afterwards. */
export const openTab = computed(() => {
  const tool = openToolPanel.value;
  const isFolded = isNarrow.value && tool !== undefined && keptBeside.value !== tool;
  return isFolded ? undefined : chosenTab.value;
});

export function showTab(name: string | undefined) {
  chosenTab.value = name;
  keptBeside.value = isNarrow.value ? openToolPanel.value : undefined;
}

/** The pages take the place of the viewer, to be put in order. */
export const isPagesPanelLarge = signal(false);

const widthsKey = 'side-widths';
const narrowest = 160;
const widest = 640;

/** In CSS pixels, by the name of the tab. */
export const sideWidths = signal<Readonly<Record<string, number>>>(
  JSON.parse(localStorage.getItem(widthsKey) ?? '{}'),
);

export function setSideWidth(name: string, width: number) {
  const changed = Math.min(Math.max(width, narrowest), widest);
  sideWidths.value = { ...sideWidths.value, [name]: changed };
  localStorage.setItem(widthsKey, JSON.stringify(sideWidths.value));
}
