import { texts } from '../language/language';

export const text = texts(
  {
    document: 'Document',
    page: (number: number) => `Page ${number}`,
    pageIsDrawn: 'This page is still being drawn…',
    pageFailed: 'This page could not be displayed.',
    cut: 'Cut',
    copy: 'Copy',
    paste: 'Paste',
    duplicate: 'Duplicate',
    delete: 'Delete',
    selectAll: 'Select all',
  },
  {
    document: 'Dokument',
    page: (number: number) => `Strana ${number}`,
    pageIsDrawn: 'Ova strana se još iscrtava…',
    pageFailed: 'Ova strana nije mogla da se prikaže.',
    cut: 'Iseci',
    copy: 'Kopiraj',
    paste: 'Nalepi',
    duplicate: 'Udvostruči',
    delete: 'Obriši',
    selectAll: 'Izaberi sve',
  },
);
