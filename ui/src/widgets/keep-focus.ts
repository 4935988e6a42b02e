/**
 * For `onMouseDown` of bars with buttons. Whoever clicks there goes on with the keyboard where the
 * work is, which is what `worksOn` answers; the buttons themselves take the focus from Tab only.
 */
export function keepFocusOn(worksOn: () => HTMLElement | null) {
  return (event: MouseEvent) => {
    const work = worksOn();
    if (!work || !(event.target as Element).closest('button')) return;
    event.preventDefault();
    // Also when something else had it: a field commits what was typed when it is left.
    work.focus({ preventScroll: true });
  };
}
