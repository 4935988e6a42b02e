import { effect, signal, untracked } from '@preact/signals';
import { whyNotChanged } from '../../signatures/signed';
import type { PageLayer, PageView } from '../../viewer/layers';
import { activeTool, pointer } from '../../viewer/page-tool';
import type { PagePoint } from '../../viewer/places';
import type { Viewer } from '../../viewer/viewer';
import { attempt, notifyFailure } from '../../widgets/notices';
import { recognitionIn } from './recognition';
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

/** The field below the word, which the picture still shows as it was scanned. */
function newField(view: PageView, word: RecognizedWord) {
  const { typed } = word.document;
  // Another one may be opened before this one is saved.
  const typedName = `recognized-word ${word.page.id} ${word.rect.x} ${word.rect.y}`;
  const box = document.createElement('label');
  const input = document.createElement('input');
  const hint = document.createElement('span');
  box.className = 'word-correction';
  box.style.left = `${word.rect.x * 100}%`;
  box.style.top = `${(word.rect.y + word.rect.height) * 100}%`;
  input.value = typed.of(typedName) ?? word.text;
  input.spellcheck = false;
  input.autocomplete = 'off';
  input.dataset.testid = 'recognized-word';
  hint.className = 'field-hint';
  hint.textContent = text().correctionHint;
  box.append(text().readAs, input, hint);

  /** As the document has it. */
  let written = word.text;
  const save = (words: string) =>
    attempt(word.document, async () => {
      try {
        await recognitionIn(word.document).correct(word, words);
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
    if (isAccepted && word.isUnchecked) typed.set(typedName, word.text, save);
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
