import { effect } from '@preact/signals';
import { combinationOf } from '../actions/keys';
import type { OpenDocument, Page } from '../documents/open-document';
import { focusNextPart } from '../workspace/parts';
import { layerKinds, pageLayers } from './layers';
import { activeTool, isSilent } from './page-tool';
import type { Rect } from './places';
import type { Viewer } from './viewer';

/** Something on a page that Tab leads to from the pages, however far away it is. */
export interface TabStop {
  page: Page;
  rect: Rect;
  /** Brings it into view and gives it the focus. */
  enter(): void;
}

const focusable = ':is([tabindex="0"], button, input, textarea):not(:disabled)';

/**
 * Where Tab leads from the pages themselves: to what is in sight, or else to what comes next after
 * that. The web view would begin with the pages that are near and out of sight.
 */
export function watchTab(viewer: Viewer, document: OpenDocument) {
  const { scroller, surface } = viewer;
  let stopWaiting = () => {};

  const isInSight = ({ top, bottom }: DOMRect) => {
    const view = scroller.getBoundingClientRect();
    const middle = (top + bottom) / 2;
    return middle >= view.top && middle <= view.bottom;
  };

  const lead = (stops: readonly TabStop[]) => {
    const places = stops.map(({ page, rect }) => viewer.screenRect(page, rect));
    const seen = stops.find((_, at) => places[at] && isInSight(places[at]));
    if (seen) return seen.enter();
    const things = [...surface.querySelectorAll<HTMLElement>(focusable)];
    const thing = things.find((one) => !one.closest('[inert], [hidden]') && isInSight(one.getBoundingClientRect()));
    if (thing) return thing.focus({ preventScroll: true });
    const { bottom } = scroller.getBoundingClientRect();
    const pages = document.pages.peek();
    const numbers = new Map(pages.map(({ id }, index) => [id, index]));
    const numberOf = ({ page }: TabStop) => numbers.get(page.id) ?? pages.length;
    const later = stops.filter((_, at) => places[at] && places[at].top > bottom);
    const next = later.toSorted((a, b) => numberOf(a) - numberOf(b))[0];
    if (next) next.enter();
    else focusNextPart(1);
  };

  const pressed = (event: KeyboardEvent) => {
    if (event.target !== scroller || event.defaultPrevented || combinationOf(event) !== 'tab') return;
    event.preventDefault();
    stopWaiting();
    // Just after opening, they are not known yet.
    stopWaiting = effect(() => {
      const layers = pageLayers.value
        .filter(({ kind }) => !isSilent(kind, activeTool.peek()))
        .toSorted((a, b) => layerKinds.indexOf(b.kind) - layerKinds.indexOf(a.kind));
      const stops = layers.map((layer) => (layer.tabStops ? layer.tabStops(document) : []));
      if (stops.includes(undefined)) return;
      queueMicrotask(() => {
        stopWaiting();
        if (window.document.activeElement === scroller) lead(stops.flatMap((some) => some ?? []));
      });
    });
  };

  scroller.addEventListener('keydown', pressed);
  return () => {
    stopWaiting();
    scroller.removeEventListener('keydown', pressed);
  };
}
