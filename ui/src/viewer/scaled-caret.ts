import { putAt } from './layers';

/** Where text is laid out large and shown small, the web view's own caret is shrunk with the letters. */
export class ScaledCaret {
  #caret = document.createElement('div');

  constructor(
    private field: HTMLElement,
    /** Covers the page. */
    private ground: HTMLElement,
  ) {
    this.#caret.className = 'scaled-caret';
    this.#caret.hidden = true;
    ground.append(this.#caret);
    document.addEventListener('selectionchange', this.#show);
  }

  hide() {
    this.#caret.hidden = true;
  }

  close() {
    document.removeEventListener('selectionchange', this.#show);
    this.#caret.remove();
  }

  #show = () => {
    const selection = getSelection();
    const isHere = selection?.rangeCount && this.field.contains(selection.anchorNode);
    const range = isHere ? selection.getRangeAt(0) : undefined;
    const rect = range?.collapsed ? (range.getClientRects()[0] ?? this.#atEnd()) : undefined;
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
