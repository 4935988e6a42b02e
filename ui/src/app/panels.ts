import { signal } from '@preact/signals';

/** What stands beside the viewer. Kept for all documents, as people set up their window once. */
export const isPagesPanelOpen = signal(true);
export const isPagesPanelLarge = signal(false);
export const openToolPanel = signal<string | undefined>(undefined);
