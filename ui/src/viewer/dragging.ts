import type { Page } from '../documents/open-document';
import { followPointer } from '../widgets/follow-pointer';
import type { PagePoint } from './places';
import type { Viewer } from './viewer';

interface Following {
  /** Where the pointer is now, measured on `page` if that was given. */
  move(point: PagePoint, event: PointerEvent): void;
  /**
   * `isReleased` is false when Escape or the system has ended it: take back what was done. Of a mere
   * click, `move` was told nothing.
   */
  end?(isReleased: boolean, hasMoved: boolean): void;
}

/** Frames keep the press from what lies below them. Answers whether it begins something. */
export function takePress(event: PointerEvent, frame: HTMLElement) {
  if (event.button !== 0) return false;
  event.preventDefault();
  event.stopPropagation();
  frame.focus({ preventScroll: true });
  return true;
}

/** CSS pixels from the edge of the view within which it scrolls along, and at most in a frame. */
const edge = 30;
const fastest = 24;
/** A click moves nothing, even when the hand is not quite still. */
const slack = 3;

function pull(position: number, start: number, end: number) {
  const beyond = Math.min(position - start - edge, 0) || Math.max(position - end + edge, 0);
  return Math.min(Math.max(beyond / 2, -fastest), fastest);
}

/** The release that ends a drag counts as a click, or even as the second one of a double click. */
function ignoreClick() {
  const events = new AbortController();
  const ignore = (event: Event) => event.stopPropagation();
  for (const name of ['click', 'dblclick'])
    window.addEventListener(name, ignore, { signal: events.signal, capture: true });
  setTimeout(() => events.abort());
}

/**
 * Follows the pointer over the pages from a press to its release, wherever it goes; the view scrolls
 * along when it comes to an edge. With `page`, every point is measured on that page, even outside.
 */
export function followOnPages(viewer: Viewer, start: PointerEvent, following: Following, page?: Page) {
  let last = start;
  let frame = 0;
  let isDragging = false;

  const tell = () => {
    const point = viewer.pointAt(last.clientX, last.clientY, page);
    if (point) following.move(point, last);
  };
  const scrollAlong = () => {
    const { left, top, right, bottom } = viewer.scroller.getBoundingClientRect();
    const x = pull(last.clientX, left, right);
    const y = pull(last.clientY, top, bottom);
    if (x || y) {
      viewer.scroller.scrollBy(x, y);
      tell();
    }
    frame = requestAnimationFrame(scrollAlong);
  };
  const end = (isReleased: boolean) => {
    cancelAnimationFrame(frame);
    if (isDragging) ignoreClick();
    following.end?.(isReleased, isDragging);
  };

  const move = (event: PointerEvent) => {
    isDragging ||= Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) > slack;
    if (!isDragging) return;
    frame ||= requestAnimationFrame(scrollAlong);
    last = event;
    tell();
  };
  followPointer(move, end);
}
