import { effect, untracked } from '@preact/signals';
import type { OpenDocument } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import type { PageLayer, PageView } from '../../viewer/layers';
import { activeTool, pointer } from '../../viewer/page-tool';
import type { PagePoint } from '../../viewer/places';
import type { Viewer } from '../../viewer/viewer';
import { notifyFailure } from '../../widgets/notices';
import { type DoubtfulWords, type ReadWord, doubtfulWordsIn } from './doubtful-words';
import { type RecognizedWord, wordAtHand, wordAtPoint } from './recognized-word';
import { text } from './texts';
import './recognize-text.css';

/** Offers to type what stands there in truth. */
export function correctWord({ document, ...word }: RecognizedWord) {
  if (!whyNotChanged(document)) doubtfulWordsIn(document).present.value = { word, isOnPage: true };
}

export async function correctWordAt(view: PageView, point: PagePoint) {
  const word = await wordAtPoint(view.document, point);
  if (word) correctWord(word);
  return word !== undefined;
}

/** The same at once, for doubtful words only. */
export function checkWordAt(document: OpenDocument, { page, x, y }: PagePoint) {
  const word = doubtfulWordsIn(document).at(page, x, y);
  if (word) correctWord({ document, ...word });
  return word !== undefined;
}

/** The field below the word, which the picture still shows as it was scanned. */
function newField(view: PageView, words: DoubtfulWords, word: ReadWord) {
  const { x, y, height } = word.rect;
  const box = document.createElement('label');
  const input = document.createElement('input');
  const hint = document.createElement('span');
  box.className = 'word-correction';
  box.style.left = `max(0px, min(${x * 100}%, 100% - 250px))`;
  box.style.top = `${(y + height) * 100}%`;
  input.value = words.typed.peek().get(word.id) ?? word.text;
  input.spellcheck = false;
  input.autocomplete = 'off';
  input.dataset.testid = 'recognized-word';
  hint.className = 'field-hint';
  hint.textContent = word.becomesTyped ? text().typedHint : text().correctionHint;
  box.append(text().readAs, input, hint);

  input.addEventListener('input', () => words.type(word, input.value));
  input.addEventListener('blur', () => words.leave(input));
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    if (event.key === 'Enter') words.accept(word);
    view.viewer.focus();
  });
  view.above.append(box);
  input.focus({ preventScroll: true });
  input.select();
  return box;
}

const watched = new WeakSet<Viewer>();

/** The menu on a word of a scan is about that. */
function watch({ viewer, document }: PageView) {
  if (watched.has(viewer)) return;
  watched.add(viewer);
  viewer.scroller.addEventListener('contextmenu', (event) => {
    const isOnText = event.target instanceof HTMLParagraphElement && activeTool.peek() === pointer;
    const point = isOnText && viewer.pointAt(event.clientX, event.clientY);
    if (point) wordAtPoint(document, point).then((word) => (wordAtHand.value = word), notifyFailure);
  });
}

export const correctionLayer: PageLayer = {
  kind: 'tool',
  show(view) {
    watch(view);
    return effect(() => {
      const words = doubtfulWordsIn(view.document);
      const { word, isOnPage } = words.present.value ?? {};
      if (!isOnPage || word?.page.id !== view.page.peek().id) return;
      const box = untracked(() => newField(view, words, word));
      return () => box.remove();
    });
  },
};
