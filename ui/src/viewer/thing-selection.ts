import { type ReadonlySignal, effect, signal } from '@preact/signals';
import type { Page } from '../documents/open-document';
import { newElement } from '../widgets/element';
import type { Handle } from './area';
import { AreaFrame } from './area-frame';
import { followOnPages } from './dragging';
import type { PageView } from './layers';
import { type PageSelection, clearSelection, select } from './page-tool';
import { type PagePoint, type Rect, overlaps, putAt } from './places';
import type { Viewer } from './viewer';

/** Something on a page that can be selected: an annotation, a field, a mark. */
export interface Thing<Key> {
  key: Key;
  page: Page;
  /** On the page as displayed. */
  rect: Rect;
  /** By which it is turned about its middle; in degrees, counter-clockwise. */
  angle?: number;
}

/** Shown around something that is selected alone. */
export interface ThingFrame<Key> {
  element: HTMLElement;
  /** The thing was moved or changed. */
  follow(thing: Thing<Key>): void;
}

/** What a tool tells of its things. Without a function, people cannot do that with them. */
export interface Things<Key> {
  /** All that can be selected now, from bottom to top. Read from signals, so that frames follow. */
  all(): readonly Thing<Key>[];
  /** For screen readers. */
  label(key: Key): string;
  /** They were moved or resized; `isDone` is false as long as the pointer is down. */
  place?(things: readonly Thing<Key>[], isDone: boolean): unknown;
  /** By a double click or Enter. */
  open?(key: Key): unknown;
  delete?(keys: readonly Key[]): unknown;
  copy?(keys: readonly Key[]): unknown;
  cut?(keys: readonly Key[]): unknown;
  duplicate?(keys: readonly Key[]): unknown;
  /** Notes and the like have no handles. */
  hasFixedSize?(key: Key): boolean;
  /** By which it can be resized; without an answer, by all eight. */
  handles?(key: Key): readonly Handle[] | undefined;
  /** One of their own, for those that take more than a rectangle with handles. */
  frame?(view: PageView, thing: Thing<Key>): ThingFrame<Key>;
}

/** How far all things can be moved together without leaving their pages, in points. */
function withinPages<Key>(things: readonly Thing<Key>[], right: number, down: number) {
  const room = { left: Infinity, right: Infinity, up: Infinity, down: Infinity };
  for (const { page, rect } of things) {
    room.left = Math.min(room.left, Math.max(rect.x, 0) * page.width);
    room.right = Math.min(room.right, Math.max(1 - rect.x - rect.width, 0) * page.width);
    room.up = Math.min(room.up, Math.max(rect.y, 0) * page.height);
    room.down = Math.min(room.down, Math.max(1 - rect.y - rect.height, 0) * page.height);
  }
  return [
    Math.min(Math.max(right, -room.left), room.right),
    Math.min(Math.max(down, -room.up), room.down),
  ] as const;
}

/**
 * Selects things on pages: by a click, with Shift several, or with a frame drawn around them; moves
 * them with the pointer and the arrow keys, and shows their frames. One alone can be resized.
 *
 *   const selection = new ThingSelection({ all: () => fields.value, label, place, delete: remove });
 *   // in `show` of the layer, for each thing:   selection.attach(element, key);
 *   // and for the frames of the selected ones:  const end = selection.showFrames(view);
 *   // in the tool:  press: (point, event) => selection.drawFrame(viewer, point, event)
 */
export class ThingSelection<Key> {
  #keys = signal<ReadonlySet<Key>>(new Set());

  #selection: PageSelection;

  constructor(private things: Things<Key>) {
    this.#selection = this.#makeSelection();
  }

  get keys(): ReadonlySignal<ReadonlySet<Key>> {
    return this.#keys;
  }

  select(keys: Iterable<Key>) {
    const selected = new Set(keys);
    if (selected.size === 0) {
      if (this.#keys.peek().size > 0) clearSelection();
      return;
    }
    this.#keys.value = selected;
    select(this.#selection);
  }

  selectAllOn(page: Page) {
    this.select(this.things.all().flatMap((thing) => (thing.page.id === page.id ? thing.key : [])));
  }

  /** Makes an element of a layer answer as this thing. */
  attach(viewer: Viewer, element: HTMLElement, key: Key) {
    element.tabIndex = 0;
    element.role = 'button';
    element.ariaLabel = this.things.label(key);
    element.addEventListener('pointerdown', (event) => {
      if (event.button !== 0) return;
      event.preventDefault();
      element.focus({ preventScroll: true });
      // Keys pressed later would show its focus, which looks like one more thing on the page.
      element.dataset.pressed = '';
      this.#press(viewer, key, event);
    });
    element.addEventListener('blur', () => delete element.dataset.pressed);
    // The menu is to be about this.
    element.addEventListener('contextmenu', () => this.#keys.peek().has(key) || this.select([key]));
    element.addEventListener('dblclick', () => this.things.open?.(key));
    element.addEventListener('keydown', (event) => {
      // What the keyboard has reached is meant, and not what was chosen elsewhere before.
      if (event.key === 'Delete' && !this.#keys.peek().has(key)) this.select([key]);
      if (event.key !== 'Enter' && event.key !== ' ') return;
      event.preventDefault();
      if (event.key === 'Enter' && this.#isOnly(key) && this.things.open) this.things.open(key);
      else this.#pick(key, event.shiftKey);
    });
  }

  /** Selects what the frame touches that is drawn from here; a mere click selects nothing. */
  drawFrame(viewer: Viewer, start: PagePoint, event: PointerEvent) {
    const before = event.shiftKey ? [...this.#keys.peek()] : [];
    const frame = newElement('div', { className: 'selection-frame' });
    this.select(before);
    const move = (_point: PagePoint, { clientX, clientY }: PointerEvent) => {
      const from = viewer.screenRect(start.page, { ...start, width: 0, height: 0 });
      if (!from) return;
      const left = Math.min(from.x, clientX);
      const top = Math.min(from.y, clientY);
      const drawn = new DOMRect(left, top, Math.abs(from.x - clientX), Math.abs(from.y - clientY));
      if (!frame.isConnected) viewer.surface.append(frame);
      const surface = viewer.surface.getBoundingClientRect();
      frame.style.left = `${left - surface.left}px`;
      frame.style.top = `${top - surface.top}px`;
      frame.style.width = `${drawn.width}px`;
      frame.style.height = `${drawn.height}px`;
      const touched = this.things.all().filter(({ page, rect }) => {
        const seen = viewer.screenRect(page, rect);
        return seen && overlaps(seen, drawn);
      });
      this.select([...before, ...touched.map(({ key }) => key)]);
    };
    const end = (isReleased: boolean) => {
      frame.remove();
      if (!isReleased) this.select(before);
    };
    followOnPages(viewer, event, { move, end });
  }

  /** Draws frames around what is selected on the page; answers how to end that. */
  showFrames(view: PageView) {
    let frame: ThingFrame<Key> | undefined;
    let outlines = new Map<Key, HTMLElement>();
    const clear = () => {
      frame?.element.remove();
      for (const element of outlines.values()) element.remove();
      frame = undefined;
      outlines = new Map();
    };
    let shownKey: Key | undefined;
    const stop = effect(() => {
      const selected = this.#selected();
      const here = selected.filter(({ page }) => page.id === view.page.value.id);
      const [only] = here;
      const isResizable = this.things.place && only && !this.things.hasFixedSize?.(only.key);
      if (selected.length === 1 && only && isResizable) {
        // The same frame goes on while it is dragged.
        if (frame && shownKey === only.key) return frame.follow(only);
        clear();
        shownKey = only.key;
        frame = this.things.frame?.(view, only) ?? this.#newFrame(view, only);
        view.above.append(frame.element);
        return;
      }
      const known = outlines;
      outlines = new Map();
      if (frame) clear();
      for (const { key, rect, angle } of here) {
        const outline = known.get(key) ?? newElement('div', { className: 'thing-outline' });
        putAt(outline, rect);
        outline.style.transform = angle ? `rotate(${-angle}deg)` : '';
        if (!known.has(key)) view.above.append(outline);
        outlines.set(key, outline);
      }
      for (const [key, element] of known) if (!outlines.has(key)) element.remove();
    });
    return () => {
      stop();
      clear();
    };
  }

  #newFrame(view: PageView, { key, rect }: Thing<Key>): ThingFrame<Key> {
    const frame = new AreaFrame(view, rect, {
      label: this.things.label(key),
      changed: (changed, isDone) =>
        this.things.place?.([{ key, page: view.page.peek(), rect: changed }], isDone),
      opened: () => this.things.open?.(key),
      handles: this.things.handles?.(key),
    });
    return { element: frame.element, follow: (thing) => void (frame.area = thing.rect) };
  }

  #selected() {
    const keys = this.#keys.value;
    return keys.size === 0 ? [] : this.things.all().filter(({ key }) => keys.has(key));
  }

  #isOnly(key: Key) {
    const keys = this.#keys.peek();
    return keys.size === 1 && keys.has(key);
  }

  #pick(key: Key, adds: boolean) {
    const keys = new Set(adds ? this.#keys.peek() : []);
    if (adds && keys.has(key)) keys.delete(key);
    else keys.add(key);
    this.select(keys);
  }

  #press(viewer: Viewer, key: Key, event: PointerEvent) {
    // What is selected together is dragged together.
    if (event.shiftKey || !this.#keys.peek().has(key)) this.#pick(key, event.shiftKey);
    const things = this.#selected();
    const pressed = things.find((thing) => thing.key === key);
    if (!pressed || !this.things.place) return;
    const { page } = pressed;
    const from = viewer.pointAt(event.clientX, event.clientY, page);
    if (!from) return;
    const move = ({ x, y }: PagePoint) =>
      void this.#shift(things, (x - from.x) * page.width, (y - from.y) * page.height, false);
    const end = (isReleased: boolean, hasMoved: boolean) => {
      if (!hasMoved) return void (event.shiftKey || this.select([key]));
      this.things.place!(isReleased ? this.#selected() : things, true);
    };
    followOnPages(viewer, event, { move, end }, page);
  }

  #shift(things: readonly Thing<Key>[], right: number, down: number, isDone: boolean) {
    const [dx, dy] = withinPages(things, right, down);
    const moved = things.map(({ key, page, rect }) => ({
      key,
      page,
      rect: { ...rect, x: rect.x + dx / page.width, y: rect.y + dy / page.height },
    }));
    return this.things.place!(moved, isDone);
  }

  #makeSelection(): PageSelection {
    const { things } = this;
    const on = (act: ((keys: readonly Key[]) => unknown) | undefined) =>
      act && (() => act.call(things, this.#selected().map(({ key }) => key)));
    return {
      clear: () => (this.#keys.value = new Set()),
      copy: on(things.copy),
      cut: on(things.cut),
      duplicate: on(things.duplicate),
      delete: on(things.delete),
      selectAll: () => {
        const page = this.#selected()[0]?.page;
        if (page) this.selectAllOn(page);
      },
      move:
        things.place &&
        ((right, down, isLarge) => {
          const points = isLarge ? 10 : 1;
          return this.#shift(this.#selected(), right * points, down * points, true);
        }),
    };
  }
}
