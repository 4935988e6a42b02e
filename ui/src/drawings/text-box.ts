import { effect } from '@preact/signals';
import { onKeys } from '../actions/keys';
import type { PageView } from '../viewer/layers';
import { ScaledCaret } from '../viewer/scaled-caret';
import { listen, newElement } from '../widgets/element';
import { outlineText, placedText, points, setTextWidth, styleText } from './text-lines';
import { text } from './texts';
import { finishTyping, typed, typing, widestOf, wordsTyped } from './typing';

/** Shows the text that is being typed on its page. Answers how to take the field away. */
export function showTextBox(view: PageView) {
  const now = typing.peek()!;
  const box = newElement('div', { className: 'typed-box' });
  const field = newElement('div', { className: 'drawn-words typed' });
  const caret = new ScaledCaret(field, view.element);
  field.contentEditable = 'plaintext-only';
  field.spellcheck = false;
  field.role = 'textbox';
  field.ariaMultiLine = 'true';
  field.ariaLabel = text().typing;
  field.dataset.testid = 'drawn-text';
  field.textContent = wordsTyped(now);
  /** Further lines push it up where the page ends, as they will once it is finished. */
  const place = () => {
    const { drawing } = typing.peek()!;
    const height = field.getBoundingClientRect().height / view.element.getBoundingClientRect().height;
    if (!drawing.rotation) box.style.top = `${placedText(drawing, view.page.peek(), height) * 100}%`;
  };
  field.addEventListener('input', () => {
    place();
    typed(wordsIn(field));
  });
  const finish = () => {
    view.viewer.focus();
    finishTyping();
  };
  field.addEventListener('keydown', onKeys({ Escape: finish, 'Ctrl+Enter': finish }));
  outlineText(field, 1, 3);
  box.append(field);
  view.element.append(box);

  const stopLook = effect(() => {
    const shown = typing.value;
    if (!shown) return;
    const { box: at, rotation = 0, fontSize = 12, color, opacity } = shown.drawing;
    const page = view.page.value;
    box.style.left = `${at.x * 100}%`;
    box.style.top = `${at.y * 100}%`;
    box.style.width = points(at.width * page.width);
    box.style.height = points(at.height * page.height);
    box.style.transform = rotation ? `rotate(${-rotation}deg)` : '';
    styleText(field, fontSize, 'top');
    setTextWidth(field, widestOf(shown, page), fontSize);
    field.style.color = `rgb(${color.r} ${color.g} ${color.b})`;
    field.style.opacity = String(opacity);
    place();
  });
  // Only the panel may take the focus without ending it: there the look is chosen.
  const left = ({ target }: Event) => {
    const isOwn = target instanceof Element && (box.contains(target) || target.closest('.tool-panel'));
    if (!isOwn) finishTyping();
  };
  const stopWatching = listen(window, 'focusin', left);
  field.focus({ preventScroll: true });
  getSelection()!.selectAllChildren(field);
  getSelection()!.collapseToEnd();
  return () => {
    stopWatching();
    stopLook();
    caret.close();
    box.remove();
  };
}

function wordsIn(field: HTMLElement) {
  let words = '';
  const read = (node: Node) => {
    if (node instanceof HTMLBRElement) words += '\n';
    if (node instanceof Text) words += node.data;
    node.childNodes.forEach(read);
  };
  read(field);
  return words;
}
