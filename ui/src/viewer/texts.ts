import { texts } from '../language/language';

export const text = texts({
  document: ['Document', 'Dokument'],
  pageIsDrawn: ['This page is still being drawn…', 'Ova strana se još iscrtava…'],
  pageFailed: ['This page could not be displayed.', 'Ova strana nije mogla da se prikaže.'],
  cut: ['Cut', 'Iseci'],
  copy: ['Copy', 'Kopiraj'],
  paste: ['Paste', 'Nalepi'],
  selectAll: ['Select all', 'Izaberi sve'],
});
