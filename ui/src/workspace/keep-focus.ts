import { keepFocusOn } from '../widgets/keep-focus';

function pages() {
  return document.querySelector<HTMLElement>('.viewer, .side-panel.large .thumbnails');
}

/** The viewer, or the pages that take its place to be put in order. */
export function focusPages() {
  pages()?.focus({ preventScroll: true });
}

/** For the bars around the document: after a click there the keys belong to the pages again. */
export const keepFocusOnPages = keepFocusOn(pages);
