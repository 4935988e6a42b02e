import { effect, signal, untracked } from '@preact/signals';
import type { OpenDocument } from '../../documents/open-document';
import { whyNotChanged } from '../../signatures/signed';
import type { PageLayer, PageView } from '../../viewer/layers';
import { activeTool, pointer } from '../../viewer/page-tool';
import type { PagePoint } from '../../viewer/places';
import type { Viewer } from '../../viewer/viewer';
import { attempt, notifyFailure } from '../../widgets/notices';
import { correctWords, doubtfulWordsIn } from './doubtful-words';
import { type RecognizedWord, wordAtHand, wordAtPoint } from './recognized-word';
import { text } from './texts';
import './recognize-text.css';

const current = signal<RecognizedWord | undefined>(undefined);
/** Offers to type what stands there in truth. */
export function correctWord(word: RecognizedWord) {
  if (!whyNotChanged(word.document)) current.value = word;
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
function newField(view: PageView, word: RecognizedWord) {
  const { typed } = word.document;
  const { x, y, width, height } = word.rect;
  const doubtful = doubtfulWordsIn(word.document).at(word.page, x + width / 2, y + height / 2);
  // Another one may be opened before this one is saved.
  const typedName = `recognized-word ${word.page.id} ${x} ${y}`;
  const box = document.createElement('label');
  const input = document.createElement('input');
  const hint = document.createElement('span');
  box.className = 'word-correction';
  box.style.left = `max(0px, min(${x * 100}%, 100% - 250px))`;
  box.style.top = `${(y + height) * 100}%`;
  input.value = typed.of(typedName) ?? word.text;
  input.spellcheck = false;
  input.autocomplete = 'off';
  input.dataset.testid = 'recognized-word';
  hint.className = 'field-hint';
  hint.textContent = doubtful?.becomesTyped ? text().typedHint : text().correctionHint;
  box.append(text().readAs, input, hint);

  /** As the document has it. */
  let written = word.text;
  const save = (words: string) =>
    attempt(word.document, async () => {
      try {
        const page = word.document.pages.peek()[word.document.indexOf(word.page)] ?? word.page;
        await correctWords(word.document, [[{ ...word, page }, words]]);
        written = words;
        // Whoever saves the document goes on typing.
        if (current.peek() === word && document.activeElement !== input) current.value = undefined;
      } catch (failure) {
        // Nothing that was typed is lost.
        typed.set(typedName, words, save);
        current.value = word;
        throw failure;
      }
    });
  const leave = () => {
    if (typed.of(typedName) !== undefined) void typed.takeOver(typedName);
    else if (current.peek() === word) current.value = undefined;
  };
  input.addEventListener('input', () => {
    const words = input.value.trim();
    if (words === '' || words === written) typed.forget(typedName);
    else typed.set(typedName, words, save);
  });
  input.addEventListener('blur', leave);
  input.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return;
    event.preventDefault();
    const isAccepted = event.key === 'Enter' && input.value.trim() === word.text && written === word.text;
    if (isAccepted && doubtful) typed.set(typedName, word.text, save);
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
      const word = current.value;
      if (word?.document !== view.document || word.page.id !== view.page.peek().id) return;
      const box = untracked(() => newField(view, word));
      return () => box.remove();
    });
  },
};
