import { effect } from '@preact/signals';
import { listen } from '../widgets/element';
import { followPointer } from '../widgets/follow-pointer';
import { activeTool } from './page-tool';
import type { Viewer } from './viewer';

const tools = '.page-layer:not([data-layer="text"]) > *';

/** Hands what the pointer does on the pages to the active tool, and drags the view. */
export function watchPointer(viewer: Viewer) {
  const { scroller } = viewer;

  const press = (event: PointerEvent) => {
    if (event.button === 1) return dragView(scroller, event);
    if (event.button !== 0 || event.defaultPrevented) return;
    // The scroll bars are no place for tools.
    const { left, top } = scroller.getBoundingClientRect();
    if (event.clientX - left >= scroller.clientWidth || event.clientY - top >= scroller.clientHeight)
      return;
    if ((event.target as Element).closest(tools)) return;
    const point = viewer.pointAt(event.clientX, event.clientY);
    if (!point) return;
    viewer.pressed = point;
    activeTool.peek().press?.(point, event);
  };

  return [
    listen(scroller, 'pointerdown', press),
    effect(() => void (scroller.style.cursor = activeTool.value.cursor ?? '')),
  ];
}

/** The middle button takes hold of the page, as a hand does. */
function dragView(scroller: HTMLElement, start: PointerEvent) {
  // Otherwise the web view pastes, or scrolls by itself.
  start.preventDefault();
  const { scrollLeft, scrollTop } = scroller;
  scroller.classList.add('dragged');
  followPointer(
    ({ clientX, clientY }) =>
      scroller.scrollTo(
        scrollLeft + start.clientX - clientX,
        scrollTop + start.clientY - clientY,
      ),
    () => scroller.classList.remove('dragged'),
  );
}
