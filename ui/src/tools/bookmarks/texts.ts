import { texts } from '../../language/language';

export const text = texts({
  title: ['Bookmarks', 'Obeleživači'],
  add: ['Add a bookmark for this page', 'Dodaj obeleživač za ovu stranu'],
  rename: ['Rename', 'Preimenuj'],
  none: ['This document has no bookmarks.', 'Ovaj dokument nema obeleživače.'],
  addFirst: [
    'Go to a page and press + to add the first one.',
    'Idite na stranu i pritisnite + da dodate prvi.',
  ],
  loading: ['Reading the bookmarks…', 'Obeleživači se učitavaju…'],
  name: ['Title of the bookmark', 'Naslov obeleživača'],
  keys: [
    'Alt and the arrow keys move the selected bookmark.',
    'Alt i strelice pomeraju izabrani obeleživač.',
  ],
  haveChanged: [
    'The bookmarks have changed meanwhile. Please try again.',
    'Obeleživači su se u međuvremenu promenili. Pokušajte ponovo.',
  ],
});
