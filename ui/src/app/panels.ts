import { signal } from '@preact/signals';

// What stands beside the viewer. Kept for all documents, as people set up their window once.

export const isPagesPanelOpen = signal(true);
/** The pages take the place of the viewer, to be put in order. */
export const isPagesPanelLarge = signal(false);
export const openToolPanel = signal<string | undefined>(undefined);

const widthKey = 'pages-panel-width';
const narrowest = 160;
const widest = 640;

export const pagesPanelWidth = signal(Number(localStorage.getItem(widthKey)) || 196);

export function setPagesPanelWidth(width: number) {
  pagesPanelWidth.value = Math.min(Math.max(width, narrowest), widest);
  localStorage.setItem(widthKey, String(pagesPanelWidth.value));
}
