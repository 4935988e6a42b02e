import type { Unit } from '../../text/text-dragging';
import { endOfLine, stretchAround } from './edited-text';
import type { SetPiece } from './set-lines';

/** In the window, with what a press there selects: a second one comes before the paragraph is open. */
export interface PressedPlace {
  x: number;
  y: number;
  unit: Unit;
}

/** What people type into: its text with the looks of the letters, and the places between these. */
export class TypedField {
  #pieces = new Map<Node, SetPiece>();

  constructor(
    readonly element: HTMLElement,
    private spansOf: (pieces: readonly SetPiece[]) => HTMLElement[],
  ) {}

  get hasFocus() {
    return document.activeElement === this.element;
  }

  /** As they were shown last. */
  get shown(): Iterable<SetPiece> {
    return this.#pieces.values();
  }

  show(pieces: readonly SetPiece[]) {
    const spans = this.spansOf(pieces);
    this.#pieces = new Map(spans.map((span, index) => [span, pieces[index]!]));
    this.element.replaceChildren(...spans);
  }

  /** What stands there now; what the web view has put beside the pieces belongs to those before it. */
  read(): SetPiece[] {
    const read: SetPiece[] = [];
    let piece = this.#pieces.values().next().value!;
    const add = (node: Node) => {
      piece = this.#pieces.get(node) ?? piece;
      const text = node instanceof HTMLBRElement ? '\n' : node instanceof Text ? node.data : '';
      if (text) {
        read.push({ ...piece, text });
        piece = { ...piece, break: undefined, shift: 0, newLine: undefined };
      }
      node.childNodes.forEach(add);
    };
    this.element.childNodes.forEach(add);
    return read;
  }

  /** How many letters stand before it. */
  placeOf(node: Node, offset: number) {
    const before = document.createRange();
    before.setStart(this.element, 0);
    before.setEnd(node, offset);
    return before.toString().length;
  }

  select(start: number, end: number) {
    getSelection()!.setBaseAndExtent(...this.#find(start), ...this.#find(end));
  }

  /** None where the pointer is beside the text. */
  stretchAt({ x, y, unit }: PressedPlace) {
    const range = document.caretRangeFromPoint(x, y);
    if (!range || !this.element.contains(range.startContainer)) return undefined;
    const place = this.placeOf(range.startContainer, range.startOffset);
    if (unit === 'letter') return { start: place, end: place };
    // The caret may have gone behind the letter.
    return stretchAround(this.element.textContent!, this.#isOver(place, x) ? place : place - 1, unit);
  }

  #isOver(place: number, x: number) {
    const letter = document.createRange();
    letter.setStart(...this.#find(place));
    letter.setEnd(...this.#find(place + 1));
    const { left, right } = letter.getBoundingClientRect();
    return x >= left && x <= right;
  }

  goToLineEnd(extend: boolean) {
    const selection = getSelection()!;
    selection.modify(extend ? 'extend' : 'move', 'forward', 'lineboundary');
    const place = this.placeOf(selection.focusNode!, selection.focusOffset);
    const end = endOfLine(this.element.textContent, place);
    if (end === place) return;
    if (extend) selection.extend(...this.#find(end));
    else selection.collapse(...this.#find(end));
  }

  #find(place: number): [Node, number] {
    const texts = document.createTreeWalker(this.element, NodeFilter.SHOW_TEXT);
    let left = place;
    let last: Text | undefined;
    while (texts.nextNode()) {
      last = texts.currentNode as Text;
      // Behind a line feed, the place is on the next line.
      if (left < last.length || (left === last.length && !last.data.endsWith('\n'))) return [last, left];
      left -= last.length;
    }
    return last ? [last, last.length] : [this.element, 0];
  }
}
