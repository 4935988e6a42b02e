import { texts } from '../../language/language';

export const text = texts(
  {
    title: 'Bookmarks',
    add: 'Add a bookmark for this page',
    rename: 'Rename',
    remove: 'Delete',
    none: 'This document has no bookmarks.',
    addFirst: 'Go to a page and press + to add the first one.',
    loading: 'Reading the bookmarks…',
    nameless: 'Untitled',
    page: (number: number) => `Page ${number}`,
    name: 'Title of the bookmark',
    keys: 'Alt and the arrow keys move the selected bookmark.',
    haveChanged: 'The bookmarks have changed meanwhile. Please try again.',
  },
  {
    title: 'Obeleživači',
    add: 'Dodaj obeleživač za ovu stranu',
    rename: 'Preimenuj',
    remove: 'Obriši',
    none: 'Ovaj dokument nema obeleživače.',
    addFirst: 'Idite na stranu i pritisnite + da dodate prvi.',
    loading: 'Obeleživači se učitavaju…',
    nameless: 'Bez naslova',
    page: (number: number) => `Strana ${number}`,
    name: 'Naslov obeleživača',
    keys: 'Alt i strelice pomeraju izabrani obeleživač.',
    haveChanged: 'Obeleživači su se u međuvremenu promenili. Pokušajte ponovo.',
  },
);
