import { texts } from '../language/language';

export const text = texts(
  {
    document: 'Document',
    page: (number: number) => `Page ${number}`,
    pageIsDrawn: 'This page is still being drawn…',
    pageFailed: 'This page could not be displayed.',
  },
  {
    document: 'Dokument',
    page: (number: number) => `Strana ${number}`,
    pageIsDrawn: 'Ova strana se još iscrtava…',
    pageFailed: 'Ova strana nije mogla da se prikaže.',
  },
);
