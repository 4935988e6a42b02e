import { type AreaLimits, type Handle, handles, moveArea, resizeArea, scaleArea } from './area';
import { followOnPages } from './dragging';
import { type PageView, putAt } from './layers';
import type { Rect } from './places';

export interface AreaFrameOptions {
  /** For screen readers. */
  label: string;
  /** The least width and height in points. */
  smallest?: number;
  /**
   * `isDone` is false while the frame is being dragged. After Escape, the area is the one from
   * before.
   */
  changed(area: Rect, isDone: boolean): unknown;
  /** By a double click or Enter. */
  opened?(): unknown;
}

const arrows: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * A rectangle on a page that can be dragged, and resized at its handles; a corner with Shift keeps
 * the shape. With the keyboard, arrows move it by a point, with Shift by ten, and with Ctrl they
 * move its right and lower edge. It belongs into `above` of a page, where its handles are not cut
 * off.
 */
export class AreaFrame {
  readonly element = document.createElement('div');
  #area: Rect;

  constructor(
    private view: PageView,
    area: Rect,
    private options: AreaFrameOptions,
  ) {
    const { element } = this;
    element.className = 'area-frame';
    element.role = 'group';
    element.tabIndex = 0;
    element.ariaLabel = options.label;
    element.addEventListener('pointerdown', (event) => this.#drag(event));
    element.addEventListener('dblclick', () => options.opened?.());
    element.addEventListener('keydown', (event) => this.#keyPressed(event));
    for (const handle of handles) {
      const knob = document.createElement('span');
      knob.className = `area-handle x${handle.x} y${handle.y}`;
      knob.addEventListener('pointerdown', (event) => this.#drag(event, handle));
      element.append(knob);
    }
    this.#area = area;
    putAt(element, area);
  }

  get area() {
    return this.#area;
  }

  set area(area: Rect) {
    this.#area = area;
    putAt(this.element, area);
  }

  get #limits(): AreaLimits {
    const { width, height } = this.view.page.peek();
    const { smallest = 8 } = this.options;
    return { width: Math.min(smallest / width, 1), height: Math.min(smallest / height, 1) };
  }

  #change(area: Rect, isDone: boolean) {
    this.area = area;
    this.options.changed(area, isDone);
  }

  #drag(start: PointerEvent, handle?: Handle) {
    if (start.button !== 0) return;
    // Also keeps the press on a handle from the frame below it.
    start.preventDefault();
    start.stopPropagation();
    this.element.focus({ preventScroll: true });
    const { viewer } = this.view;
    const page = this.view.page.peek();
    const from = viewer.pointAt(start.clientX, start.clientY, page);
    if (!from) return;
    const before = this.#area;
    let hasMoved = false;
    const move = ({ x, y }: { x: number; y: number }, { shiftKey }: PointerEvent) => {
      hasMoved = true;
      const by = [x - from.x, y - from.y] as const;
      if (!handle) return this.#change(moveArea(before, ...by), false);
      const resize = shiftKey && handle.x && handle.y ? scaleArea : resizeArea;
      this.#change(resize(before, handle, ...by, this.#limits), false);
    };
    const end = (isReleased: boolean) => {
      if (hasMoved) this.#change(isReleased ? this.#area : before, true);
    };
    followOnPages(viewer, start, { move, end }, page);
  }

  #keyPressed(event: KeyboardEvent) {
    if (event.key === 'Enter' && this.options.opened) {
      event.preventDefault();
      return void this.options.opened();
    }
    const arrow = arrows[event.key];
    if (!arrow || event.altKey) return;
    event.preventDefault();
    const { width, height } = this.view.page.peek();
    const points = event.shiftKey ? 10 : 1;
    const by = [(arrow[0] * points) / width, (arrow[1] * points) / height] as const;
    this.#change(
      event.ctrlKey
        ? resizeArea(this.#area, { x: 1, y: 1 }, ...by, this.#limits)
        : moveArea(this.#area, ...by),
      true,
    );
  }
}
