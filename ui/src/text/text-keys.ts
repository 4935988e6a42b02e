import type { Shortcut } from '../actions/action';
import { currentViewer } from '../viewer/viewer-view';
import type { PageText } from './page-text';
import { textOf } from './page-texts';
import { type SelectedText, type TextPlace, selectBetween, selectedText } from './text-selection';

type Unit = Parameters<PageText['next']>[1];

/** Where the selection ends after a step; at the end of a page it goes on with the next one. */
async function placeAfter({ document }: SelectedText, from: TextPlace, by: Unit, step: 1 | -1) {
  const pages = document.pages.peek();
  let index = pages.findIndex(({ look }) => look === from.page.look);
  let { place } = from;
  for (; pages[index]; index += step) {
    const page = pages[index]!;
    const text = await textOf(document, page);
    if (!text) return undefined;
    if (place === Infinity) place = text.length;
    const next = text.next(place, by, step);
    if (next !== undefined) return { page, place: next, text };
    place = step > 0 ? 0 : Infinity;
  }
  return undefined;
}

async function extend(by: Unit, step: 1 | -1) {
  const selection = selectedText.peek()!;
  const { document, start, end, isBackwards } = selection;
  const [fixed, moved] = isBackwards ? [end, start] : [start, end];
  const next = await placeAfter(selection, moved, by, step);
  // Keys held down come faster than pages that are not near.
  if (!next || selectedText.peek() !== selection) return;
  // On another page, the text of this one has nothing to tell about the other end.
  const isForwards = next.page.look !== fixed.page.look || next.place > fixed.place;
  const at = ({ page, place }: TextPlace, isStart: boolean) => {
    return { page, character: isStart ? place : place - 1, start: place, end: place };
  };
  selectBetween(document, next.text, at(fixed, isForwards), at(next, !isForwards));
  const [rect] = next.text.rects({ start: next.place - 1, end: next.place + 1 });
  if (rect) currentViewer.peek()?.reveal(document.pages.peek().indexOf(next.page), rect);
}

const key = (keys: string, by: Unit, step: 1 | -1): Shortcut => ({
  keys: [keys],
  isEnabled: () => selectedText.value !== undefined,
  run: () => extend(by, step),
});

export const textKeys = [
  key('Shift+ArrowLeft', 'letter', -1),
  key('Shift+ArrowRight', 'letter', 1),
  key('Ctrl+Shift+ArrowLeft', 'word', -1),
  key('Ctrl+Shift+ArrowRight', 'word', 1),
  key('Shift+ArrowUp', 'line', -1),
  key('Shift+ArrowDown', 'line', 1),
];
