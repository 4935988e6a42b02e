/**
 * Calls back for every movement of the pointer from a press to its release, wherever it goes.
 * Escape ends it too; `end` learns whether the pointer was really released.
 */
export function followPointer(
  move: (event: PointerEvent) => void,
  end?: (isReleased: boolean) => void,
) {
  const events = new AbortController();
  const { signal } = events;
  const stop = (isReleased: boolean) => {
    events.abort();
    end?.(isReleased);
  };
  window.addEventListener('pointermove', move, { signal });
  // It may be released farther on than it was last seen.
  const release = (event: PointerEvent) => {
    move(event);
    stop(true);
  };
  window.addEventListener('pointerup', release, { signal });
  window.addEventListener('pointercancel', () => stop(false), { signal });
  const escape = (event: KeyboardEvent) => {
    if (event.key !== 'Escape') return;
    // It ends this and nothing else.
    event.preventDefault();
    event.stopPropagation();
    stop(false);
  };
  window.addEventListener('keydown', escape, { signal, capture: true });
}
