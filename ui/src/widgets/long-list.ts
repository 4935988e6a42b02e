import { useSignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect } from 'preact/hooks';
import { listen } from './element';

/** Rows stand ready above and below those that are seen, in pixels. */
const spare = 300;

/**
 * Between which heights the rows of a long list need to exist, in pixels from its beginning. It scrolls by
 * itself, or with what this selector finds around it.
 */
export function useRowsInSight(list: RefObject<HTMLElement | null>, scrolled = '*') {
  const sight = useSignal({ top: 0, bottom: 0 });
  useEffect(() => {
    const element = list.current!;
    const scroller = element.closest(scrolled)!;
    const look = () => {
      const shift = scroller.getBoundingClientRect().top - element.getBoundingClientRect().top;
      const top = scroller === element ? scroller.scrollTop : shift;
      sight.value = { top: top - spare, bottom: top + scroller.clientHeight + spare };
    };
    const resizing = new ResizeObserver(look);
    // What stands above the list moves it.
    for (const part of [scroller, ...scroller.children]) resizing.observe(part);
    const stopWatching = listen(scroller, 'scroll', look);
    return () => {
      resizing.disconnect();
      stopWatching();
    };
  }, []);
  return sight.value;
}

/** Scrolls the list so that a row is in the middle, unless it is in sight. */
export function showRow(list: HTMLElement, top: number, height: number) {
  const { scrollTop, clientHeight } = list;
  if (top < scrollTop || top + height > scrollTop + clientHeight) list.scrollTop = top - (clientHeight - height) / 2;
}
