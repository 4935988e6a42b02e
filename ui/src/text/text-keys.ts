import type { Shortcut } from '../actions/action';
import { currentViewer } from '../viewer/viewer-view';
import { textOf } from './page-texts';
import { type SelectedText, type TextPlace, selectBetween, selectedText } from './text-selection';

type Unit = 'letter' | 'word' | 'line';

/** Where the selection ends after a step; at the end of a page it goes on with the next one. */
async function placeAfter({ document, isBackwards }: SelectedText, from: TextPlace, by: Unit, step: 1 | -1) {
  const pages = document.pages.peek();
  let index = pages.findIndex(({ look }) => look === from.page.look);
  let { place } = from;
  for (; pages[index]; index += step) {
    const page = pages[index]!;
    const text = await textOf(document, page);
    if (!text) return undefined;
    if (place === Infinity) place = text.length;
    if (by === 'line') {
      const isEntered = page.look !== from.page.look;
      const near = isEntered ? text.nearest(step > 0 ? 0 : 1, step > 0 ? 0 : 1) : undefined;
      const next = near ?? text.nextLine(isBackwards ? place : place - 1, !isBackwards, step);
      if (next) return { page, text, ...next };
    } else {
      const next = text.next(place, by, step);
      if (next !== undefined) return { page, text, place: next };
    }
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
  const pointed = ({ page, place }: TextPlace, isStart: boolean, character = isStart ? place : place - 1) => {
    return { page, character, start: place, end: place };
  };
  const letter = 'character' in next ? next.character : undefined;
  selectBetween(document, next.text, pointed(fixed, isForwards), pointed(next, !isForwards, letter));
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
