// What lies over the pictures of pages. Read this first if you make something that lives on pages.
//
// - A *layer* (this file) shows things on every page that is near the screen.
// - A *page tool* (page-tool.ts) owns pointer, cursor and keys while it is in use. There is always
//   exactly one; the plain pointer is the one that Escape returns to.
// - *Places* (places.ts) converts between what commands measure and what is seen; `placeTold` does so
//   for all that a command lists.
// - `followOnPages` (dragging.ts) follows the pointer over pages, `AreaFrame` (area-frame.ts) is a
//   rectangle with handles, `ThingSelection` (thing-selection.ts) selects things on pages.
//
// Links, shown on the pages of all documents. The folder's `tool.ts` names the layer:
//
//   export const layers = [() => import('./link-layer').then((module) => module.linkLayer)];
//
// and this is it:
//
//   export const linkLayer: PageLayer = {
//     kind: 'annotations',
//     show({ document, page, element }) {
//       // Runs anew whenever the page or its links have changed.
//       return effect(() => {
//         const links = linksOf(document).all.value ?? [];
//         const here = links.filter((link) => link.page.id === page.value.id);
//         element.replaceChildren(...here.map(({ rect }) => elementAt(rect, 'page-link')));
//       });
//     },
//   };
//
// Things answer to the pointer and to Tab by themselves, with their own listeners; the topmost gets
// the event. A layer as such lets everything through. A layer that one tool shows only while it is in
// use is added with `addPageLayer` and taken away with the function that this answers: see
// `tools/crop`.
import { type ReadonlySignal, signal } from '@preact/signals';
import type { OpenDocument, Page } from '../documents/open-document';
import type { Rect } from './places';
import type { Viewer } from './viewer';

/** From bottom to top, and in the order of the Tab key. */
export const layerKinds = [
  'text',
  'highlights',
  'annotations',
  'fields',
  'marks',
  'tool',
] as const;
export type LayerKind = (typeof layerKinds)[number];

/** A page that is near the screen, for as long as it is. */
export interface PageView {
  readonly viewer: Viewer;
  readonly document: OpenDocument;
  /** Another value whenever the page has changed; `look` tells whether its content has. */
  readonly page: ReadonlySignal<Page>;
  /** Where the page stands now, counted from 0. */
  readonly index: ReadonlySignal<number>;
  /** The `look` that its picture shows: after a change it takes a moment until it is the page's. */
  readonly drawn: ReadonlySignal<number | undefined>;
  /**
   * Covers the page and is cut off at its edges. Whatever is placed in percent, as `putAt` does,
   * stays in place at every zoom; `calc(12 * var(--point))` is 12 points of the page.
   */
  readonly element: HTMLElement;
  /** The same place above all pages, never cut off: for pop-ups and handles. */
  readonly above: HTMLElement;
}

/**
 * What keys and menus can do on a page. Only what is possible right now is there. The selection is
 * asked first, then the active tool, then the layers that answer, from the top.
 */
export interface PageCommands {
  delete?(): unknown;
  copy?(): unknown;
  cut?(): unknown;
  paste?(): unknown;
  duplicate?(): unknown;
  selectAll?(): unknown;
  /** By a step of the arrow keys, to the right and downwards; larger with Shift. */
  move?(right: number, down: number, isLarge: boolean): unknown;
}

/** Something on a page that Tab leads to from the pages, however far away it is. */
export interface TabStop {
  page: Page;
  rect: Rect;
  /** Brings it into view and gives it the focus. */
  enter(): void;
  /** Where people go instead who see it and have not been to any such thing yet. */
  begin?(): void;
}

export interface PageLayer {
  kind: LayerKind;
  /**
   * Called when a page has come near and the view is at rest. Answers what to do when it leaves.
   * Must be quick: what takes time is asked for here and shown when it comes.
   */
  show(view: PageView): (() => void) | (() => void)[] | void;
  /** What keys do when neither a selection nor the active tool has use for them. */
  commands?: PageCommands;
  /** All that Tab finds on pages that may be far away, in its order; none as long as it is not known. */
  tabStops?(document: OpenDocument): readonly TabStop[] | undefined;
}

export const pageLayers = signal<readonly PageLayer[]>([]);

/** Shows the layer on the pages of all documents. Answers how to take it away. */
export function addPageLayer(layer: PageLayer) {
  pageLayers.value = [...pageLayers.peek(), layer];
  return () => {
    pageLayers.value = pageLayers.peek().filter((other) => other !== layer);
  };
}

export function svgElement(name: string, attributes: Record<string, string | number>) {
  const element = document.createElementNS('http://www.w3.org/2000/svg', name);
  for (const [key, value] of Object.entries(attributes)) element.setAttribute(key, String(value));
  return element;
}
