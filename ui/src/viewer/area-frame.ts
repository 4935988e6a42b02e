import { effect } from '@preact/signals';
import type { Size } from '../bridge/boxes';
import { newElement } from '../widgets/element';
import {
  type Handle,
  areaAround,
  handles,
  moveArea,
  resizeArea,
  resizeTurned,
  scaleArea,
} from './area';
import { followOnPages, takePress } from './dragging';
import type { PageView } from './layers';
import { type Rect, putAt } from './places';
import type { Viewer } from './viewer';

export interface AreaFrameOptions {
  /** For screen readers. */
  label: string;
  className?: string;
  /** What is seen in it. */
  content?: Element;
  /** The least width and height in points. */
  smallest?: number;
  /**
   * `isDone` is false while the frame is being dragged. After Escape, the area is the one from
   * before.
   */
  changed(area: Rect, isDone: boolean): unknown;
  /** By a double click or Enter. */
  opened?(): unknown;
  /** By which it can be resized; all eight if nothing is said. */
  handles?: readonly Handle[];
  /** Corners always do what they do with Shift. */
  keepsShape?: boolean;
  /** What lies in it answers to the pointer, not the frame. */
  isHollow?: boolean;
  /** It can be turned about its middle. In degrees, counter-clockwise. */
  turned?(angle: number, isDone: boolean): unknown;
}

/** Shift, and the places where people mostly want to stop, hold an angle. */
export function heldAngle(degrees: number, isExact: boolean) {
  if (isExact) return Math.round(degrees / 15) * 15;
  const straight = Math.round(degrees / 90) * 90;
  return Math.abs(degrees - straight) < 2 ? straight : degrees;
}

/** Where the arrow keys lead; y grows downwards. */
export const arrows: Record<string, [x: number, y: number]> = {
  ArrowLeft: [-1, 0],
  ArrowRight: [1, 0],
  ArrowUp: [0, -1],
  ArrowDown: [0, 1],
};

/**
 * A rectangle on a page that can be dragged, and resized at its handles; a corner with Shift keeps
 * the shape. It can be shown turned, and has a handle for that if `turned` is given. With the keyboard, arrows move it by a point, with Shift by ten, and with Ctrl they
 * move its right and lower edge. It belongs into `above` of a page, where its handles are not cut
 * off.
 */
export class AreaFrame {
  readonly element = newElement('div', { role: 'application', tabIndex: 0 });
  #area: Rect;
  #angle = 0;

  constructor(
    private view: PageView,
    area: Rect,
    private options: AreaFrameOptions,
  ) {
    const { element } = this;
    element.className = `area-frame ${options.className ?? ''}`;
    element.ariaLabel = options.label;
    element.addEventListener('pointerdown', (event) => this.#drag(event));
    element.addEventListener('dblclick', () => options.opened?.());
    element.addEventListener('keydown', (event) => this.#keyPressed(event));
    element.classList.toggle('hollow', options.isHollow === true);
    if (options.turned) {
      const knob = newElement('span', { className: 'area-handle area-turn' });
      knob.addEventListener('pointerdown', (event) => this.#turn(event));
      element.append(knob);
    }
    for (const handle of options.handles ?? handles) {
      const knob = newElement('span', { className: `area-handle x${handle.x} y${handle.y}` });
      knob.addEventListener('pointerdown', (event) => this.#drag(event, handle));
      element.append(knob);
    }
    if (options.content) element.append(options.content);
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

  /** In degrees, counter-clockwise. */
  set angle(angle: number) {
    this.#angle = angle;
    this.element.style.transform = angle ? `rotate(${-angle}deg)` : '';
  }

  get #limits(): Size {
    const { width, height } = this.view.page.peek();
    const { smallest = 8 } = this.options;
    return { width: Math.min(smallest / width, 1), height: Math.min(smallest / height, 1) };
  }

  #change(area: Rect, isDone: boolean) {
    this.area = area;
    this.options.changed(area, isDone);
  }

  #drag(start: PointerEvent, handle?: Handle) {
    if (!takePress(start, this.element)) return;
    const { viewer } = this.view;
    const page = this.view.page.peek();
    const from = viewer.pointAt(start.clientX, start.clientY, page);
    if (!from) return;
    const before = this.#area;
    const move = ({ x, y }: { x: number; y: number }, { shiftKey }: PointerEvent) => {
      const by = [x - from.x, y - from.y] as const;
      if (!handle) return this.#change(moveArea(before, ...by), false);
      const keepsShape = shiftKey || this.options.keepsShape;
      const resize = keepsShape && handle.x && handle.y ? scaleArea : resizeArea;
      const to = (dx: number, dy: number) => resize(before, handle, dx, dy, this.#limits);
      this.#change(this.#angle ? resizeTurned(before, -this.#angle, page, by, to) : to(...by), false);
    };
    const end = (isReleased: boolean, hasMoved: boolean) => {
      if (hasMoved) this.#change(isReleased ? this.#area : before, true);
    };
    followOnPages(viewer, start, { move, end }, page);
  }

  #turn(start: PointerEvent) {
    if (!takePress(start, this.element)) return;
    const { viewer } = this.view;
    const page = this.view.page.peek();
    const before = this.#angle;
    const turn = (angle: number, isDone: boolean) => {
      this.angle = angle;
      this.options.turned!(angle, isDone);
    };
    const move = (_point: unknown, { clientX, clientY, shiftKey }: PointerEvent) => {
      const { x, y, width, height } = viewer.screenRect(page, this.#area) ?? new DOMRect();
      const away = Math.atan2(x + width / 2 - clientX, y + height / 2 - clientY);
      turn(heldAngle((away * 180) / Math.PI, shiftKey), false);
    };
    const end = (isReleased: boolean, hasMoved: boolean) => {
      if (hasMoved) turn(isReleased ? this.#angle : before, true);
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

/** Shows a frame as long as the area is on this page. Answers how to take it away. */
export function showArea(
  view: PageView,
  area: () => { page: { id: number }; rect: Rect } | undefined,
  options: AreaFrameOptions,
) {
  let frame: AreaFrame | undefined;
  const remove = () => {
    frame?.element.remove();
    frame = undefined;
  };
  const stop = effect(() => {
    const shown = area();
    if (shown?.page.id !== view.page.value.id) return remove();
    if (frame) return void (frame.area = shown.rect);
    frame = new AreaFrame(view, shown.rect, options);
    view.above.append(frame.element);
  });
  return () => {
    stop();
    remove();
  };
}

/** Where to put a frame of this size, in points, for those who use no pointer. */
export function areaInMiddle({ middle }: Viewer, size: Size) {
  return middle && { page: middle.page, rect: areaAround(middle, size) };
}
