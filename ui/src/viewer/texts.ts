import { texts } from '../language/language';

export const text = texts(
  {
    document: 'Document',
    page: (number: number) => `Page ${number}`,
    pageFailed: 'This page could not be displayed.',
  },
  {
    document: 'Dokument',
    page: (number: number) => `Strana ${number}`,
    pageFailed: 'Ova strana nije mogla da se prikaže.',
  },
);
