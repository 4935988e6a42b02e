import type { Page } from '../documents/open-document';
import { arrows, heldAngle } from '../viewer/area-frame';
import { followOnPages, takePress } from '../viewer/dragging';
import type { PageView } from '../viewer/layers';
import { newElement } from '../widgets/element';

/** x and y of both ends, in fractions of the page. */
export type Ends = readonly [x1: number, y1: number, x2: number, y2: number];

const within = (value: number) => Math.min(Math.max(value, 0), 1);

/** Where a line ends that leads from one point to another; exact in steps of 15 degrees. */
export function lineEnd(
  [x, y]: readonly [number, number],
  to: { x: number; y: number },
  { width, height }: Page,
  isExact: boolean,
): [number, number] {
  if (!isExact) return [within(to.x), within(to.y)];
  const [right, down] = [(to.x - x) * width, (to.y - y) * height];
  const angle = (heldAngle((Math.atan2(down, right) * 180) / Math.PI, true) * Math.PI) / 180;
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  // As far as the pointer went along the line, and no further than the page goes.
  const room = Math.min(
    Math.abs(cos) > 1e-9 ? ((cos > 0 ? 1 - x : x) * width) / Math.abs(cos) : Infinity,
    Math.abs(sin) > 1e-9 ? ((sin > 0 ? 1 - y : y) * height) / Math.abs(sin) : Infinity,
  );
  const length = Math.min(Math.max(right * cos + down * sin, 0), room);
  return [x + (length * cos) / width, y + (length * sin) / height];
}

/** A handle at each end of a line. The arrow keys move the one that has the focus. */
export class LineFrame {
  readonly element = newElement('div', { className: 'line-frame page-ground' });
  #knobs: HTMLElement[];

  constructor(
    private view: PageView,
    private ends: Ends,
    label: string,
    private changed: (ends: Ends, isDone: boolean) => unknown,
  ) {
    this.#knobs = ([0, 1] as const).map((end) => {
      const look = { className: 'area-handle', role: 'application' };
      const knob = newElement('span', { ...look, ariaLabel: label, tabIndex: 0 });
      knob.addEventListener('pointerdown', (event) => this.#drag(event, end));
      knob.addEventListener('keydown', (event) => this.#key(event, end));
      return knob;
    });
    this.element.append(...this.#knobs);
    this.follow(ends);
  }

  follow(ends: Ends) {
    this.ends = ends;
    this.#knobs.forEach(({ style }, end) => {
      style.left = `${ends[2 * end]! * 100}%`;
      style.top = `${ends[2 * end + 1]! * 100}%`;
    });
  }

  #with(end: 0 | 1, [x, y]: readonly [number, number]): Ends {
    return end === 0 ? [x, y, this.ends[2], this.ends[3]] : [this.ends[0], this.ends[1], x, y];
  }

  #drag(start: PointerEvent, end: 0 | 1) {
    if (!takePress(start, this.#knobs[end]!)) return;
    const page = this.view.page.peek();
    const before = this.ends;
    const other = end === 0 ? ([before[2], before[3]] as const) : ([before[0], before[1]] as const);
    followOnPages(
      this.view.viewer,
      start,
      {
        move: (point, { shiftKey }) =>
          void this.changed(this.#with(end, lineEnd(other, point, page, shiftKey)), false),
        end: (isReleased, hasMoved) => hasMoved && this.changed(isReleased ? this.ends : before, true),
      },
      page,
    );
  }

  #key(event: KeyboardEvent, end: 0 | 1) {
    const arrow = arrows[event.key];
    if (!arrow || event.altKey || event.ctrlKey) return;
    event.preventDefault();
    const { width, height } = this.view.page.peek();
    const step = event.shiftKey ? 10 : 1;
    const [x, y] = [this.ends[2 * end]!, this.ends[2 * end + 1]!];
    const to = [within(x + (arrow[0] * step) / width), within(y + (arrow[1] * step) / height)] as const;
    this.changed(this.#with(end, to), true);
  }
}
