/**
 * For `onMouseDown` of bars with buttons. Whoever clicks there goes on with the keyboard where the
 * work is, which is what `worksOn` answers; the buttons themselves take the focus from Tab only.
 */
export function keepFocusOn(worksOn: () => HTMLElement | null) {
  return (event: MouseEvent) => {
    const work = worksOn();
    if (!work || event.defaultPrevented || !(event.target as Element).closest('button')) return;
    event.preventDefault();
    // Also when something else had it: a field commits what was typed when it is left.
    work.focus({ preventScroll: true });
  };
}

function pages() {
  return document.querySelector<HTMLElement>('.viewer, .side-panel.large .thumbnails');
}

/** The viewer, or the pages that take its place to be put in order. */
export function focusPages() {
  pages()?.focus({ preventScroll: true });
}

/** A field on a page, or something else there that has the keyboard. */
export const inUseOnPage = () => document.querySelector<HTMLElement>('.viewer :focus');

/** For the bars around the document: after a click there the keys belong to the pages again. */
export const keepFocusOnPages = keepFocusOn(pages);
