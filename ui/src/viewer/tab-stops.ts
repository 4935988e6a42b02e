import { effect } from '@preact/signals';
import { combinationOf } from '../actions/keys';
import type { OpenDocument } from '../documents/open-document';
import { listen } from '../widgets/element';
import { focusNextPart } from '../workspace/parts';
import type { TabStop } from './layers';
import { activeTool, answeringLayers } from './page-tool';
import type { Viewer } from './viewer';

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

  const things = () =>
    [...surface.querySelectorAll<HTMLElement>(focusable)].filter((one) => !one.closest('[inert], [hidden]'));

  /** To the first one of the pages below, or out of them; the view stays then. */
  const leadBelow = (stops: readonly TabStop[], bottom: number) => {
    const numbers = new Map(document.pages.peek().map(({ id }, index) => [id, index]));
    const next = stops
      .filter(({ page, rect }) => (viewer.screenRect(page, rect)?.top ?? bottom) > bottom)
      .toSorted((a, b) => numbers.get(a.page.id)! - numbers.get(b.page.id)!)[0];
    if (next) next.enter();
    else focusNextPart(1);
  };

  const leadFrom = (target: Element, stops: readonly TabStop[]) => {
    if (target !== scroller) return leadBelow(stops, target.getBoundingClientRect().bottom);
    const seen = stops.find(({ page, rect }) => {
      const place = viewer.screenRect(page, rect);
      return place && isInSight(place);
    });
    if (seen) return seen.begin ? seen.begin() : seen.enter();
    const thing = things().find((one) => isInSight(one.getBoundingClientRect()));
    if (thing) thing.focus({ preventScroll: true });
    else leadBelow(stops, scroller.getBoundingClientRect().bottom);
  };

  const pressed = (event: KeyboardEvent) => {
    const target = event.target as HTMLElement;
    if (event.defaultPrevented || combinationOf(event) !== 'tab') return;
    // From one to the next the web view finds the way, as long as there is one nearby.
    if (target !== scroller && things().at(-1) !== target) return;
    event.preventDefault();
    stopWaiting();
    // Just after opening, they are not known yet.
    stopWaiting = effect(() => {
      const layers = answeringLayers(activeTool.peek());
      const stops = layers.map((layer) => (layer.tabStops ? layer.tabStops(document) : []));
      if (stops.includes(undefined)) return;
      queueMicrotask(() => {
        stopWaiting();
        if (window.document.activeElement === target) leadFrom(target, stops.flatMap((some) => some ?? []));
      });
    });
  };

  return [listen(scroller, 'keydown', pressed), () => stopWaiting()];
}
