import { newElement } from '../widgets/element';
import { putAt } from './places';

/** Where text is laid out large and shown small, the web view's own caret is shrunk with the letters. */
export class ScaledCaret {
  #caret = newElement('div', { className: 'scaled-caret', hidden: true });

  constructor(
    private field: HTMLElement,
    /** Covers the page. */
    private ground: HTMLElement,
  ) {
    ground.append(this.#caret);
    document.addEventListener('selectionchange', this.show);
  }

  hide() {
    this.#caret.hidden = true;
  }

  close() {
    document.removeEventListener('selectionchange', this.show);
    this.#caret.remove();
  }

  /** Also asked for where the text has moved under it. */
  show = () => {
    let rect = this.#find();
    if (rect && this.#scrollTo(rect)) rect = this.#find();
    this.#caret.hidden = !rect;
    if (!rect) return;
    const page = this.ground.getBoundingClientRect();
    putAt(this.#caret, {
      x: (rect.x - page.x) / page.width,
      y: (rect.y - page.y) / page.height,
      width: rect.width / page.width,
      height: rect.height / page.height,
    });
    // Begins to blink anew. Putting the element in again would draw the whole window.
    for (const blinking of this.#caret.getAnimations()) blinking.currentTime = 0;
  };

  #find() {
    const selection = getSelection();
    const isHere = selection?.rangeCount && this.field.contains(selection.anchorNode);
    const range = isHere ? selection.getRangeAt(0) : undefined;
    return range?.collapsed ? (range.getClientRects()[0] ?? this.#atEnd()) : undefined;
  }

  /** Where the field shows a part of its text only. */
  #scrollTo(caret: DOMRect) {
    const { top, bottom, height } = this.field.getBoundingClientRect();
    const hidden = Math.max(caret.bottom - bottom, 0) + Math.min(caret.top - top, 0);
    const { scrollTop, offsetHeight } = this.field;
    this.field.scrollTop += (hidden * offsetHeight) / height;
    return this.field.scrollTop !== scrollTop;
  }

  /** Where nothing stands that would have a place: behind the last letter, or in an empty field. */
  #atEnd() {
    const all = document.createRange();
    all.selectNodeContents(this.field);
    const last = [...all.getClientRects()].at(-1);
    if (last) return new DOMRect(last.right, last.y, 0, last.height);
    const { x, y, height } = this.field.getBoundingClientRect();
    return new DOMRect(x, y, 0, height);
  }
}
