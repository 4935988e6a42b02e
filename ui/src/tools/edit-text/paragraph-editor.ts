import { signal } from '@preact/signals';
import { type TextEdit, applyTextEdit } from '../../bridge/text';
import { stateToReplace } from '../../documents/state-to-replace';
import type { PageText, Paragraph } from '../../text/page-text';
import type { Unit } from '../../text/text-dragging';
import { changeText } from '../../text/text-changes';
import type { PageView } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { familyOf } from '../../viewer/program-fonts';
import { ScaledCaret } from '../../viewer/scaled-caret';
import { PageBelow } from './below';
import {
  type Changes,
  areAlike,
  endOfLine,
  firstGone,
  replacedIn,
  restyled,
  retyped,
  stretchAround,
  toRuns,
} from './edited-text';
import { type ShapedPiece, shapeOf } from './paragraph-shape';
import { type TypingFonts, typingFonts } from './typing-fonts';

/** Without a family it is the document's own font. */
type Looks = Required<Omit<Changes, 'fontFamily'>> & Pick<Changes, 'fontFamily'>;

/** In the window, with what a press there selects: a second one comes before the paragraph is open. */
export interface PressedPlace {
  x: number;
  y: number;
  unit: Unit;
}

function looksOf({ run, changes }: ShapedPiece): Looks {
  const { bold, italic } = run.fontFlags;
  return { color: run.color, fontSize: run.size, bold, italic, fontFamily: undefined, ...changes };
}

interface State {
  pieces: ShapedPiece[];
  start: number;
  end: number;
}

const points = (number: number) => `calc(${number} * var(--point))`;
/**
 * The web view begins letters and lines on whole pixels, and small text would grow longer than it is on
 * the page. So it is laid out large, and shown in its own size.
 */
const enlargement = 32;
const enlarged = (number: number) => points(number * enlargement);
/** In milliseconds: what is typed without a rest is undone together. */
const rest = 700;
/**
 * In ems: a line that fills its paragraph must not be broken for a hair's breadth. Where there are
 * several, their blanks may give way a little.
 */
const tolerance = { line: 0.05, paragraph: 0.3 };
/** In points: what a blank gives way so that no line is broken for a hair's breadth. */
const slack = 0.3;

/** One paragraph of a page, to be typed into where it stands and as it looks. */
export class ParagraphEditor {
  readonly element = document.createElement('div');
  /** Hides the former text. What moves up from below is shown over it, and the new text over both. */
  #cover: HTMLElement;
  readonly alignment = signal<TextEdit['alignment']>(null);
  /** Of the letters at the caret, or of those that are selected. */
  readonly looks = signal<Looks | undefined>(undefined);
  /** Letters that the document's font lacks. */
  readonly missing = signal('');

  #field = document.createElement('div');
  #caret?: ScaledCaret;
  #pieces = new Map<Node, ShapedPiece>();
  #selection = { start: 0, end: 0 };
  /** As it was before the letters that are being typed. */
  #former?: ShapedPiece[];
  /** What was deleted last, where that was a text of its own, and the place. */
  #gone?: { piece: ShapedPiece; place: number };
  #isJustified: boolean;
  #isSetAnew = false;
  /** How far its lines reach. */
  #room: number;
  #below?: PageBelow;
  #newBelow: () => PageBelow;
  /** Of the field, when it was opened. */
  #height: number;
  #past: State[] = [];
  #future: State[] = [];
  #lastInput = 0;
  /** As the document has it. */
  #written: string;
  /** The document's, after this text was last written into it. */
  #writtenState?: number;
  /** In points: from line to line, and from the top to the first one. */
  #pitch: number;
  #top: number;

  static async open(view: PageView, text: PageText, paragraph: Paragraph) {
    const { document: file, index, page } = view;
    const shown = page.peek();
    const fonts = await typingFonts(file.id, index.peek(), paragraph.block.objectIds);
    if (page.peek() !== shown) return undefined;
    return new ParagraphEditor(view, paragraph, shapeOf(text, paragraph, shown, fonts), fonts);
  }

  private constructor(
    public view: PageView,
    readonly paragraph: Paragraph,
    shape: ReturnType<typeof shapeOf>,
    private typing: TypingFonts,
  ) {
    const { angle, corner, width, height, baseline, pitch, pieces } = shape;
    const { isJustified, below } = typing;
    const { size, color } = paragraph.block.runs[0]!;
    const colour = paperColour(view.element, paragraph.block.bbox, color);
    this.element.className = 'paragraph-editor';
    this.element.style.left = `${corner.x * 100}%`;
    this.element.style.top = `${corner.y * 100}%`;
    this.element.style.transform = `rotate(${angle}deg)`;

    const cover = document.createElement('div');
    cover.className = 'paragraph-cover';
    cover.style.width = points(width);
    cover.style.height = points(height);
    cover.style.background = colour;
    // Letters reach a little out of their boxes.
    cover.style.boxShadow = `0 0 0 2px ${colour}`;

    const field = this.#field;
    field.className = 'paragraph-text';
    field.contentEditable = 'plaintext-only';
    field.spellcheck = false;
    field.role = 'textbox';
    field.ariaMultiLine = 'true';
    field.dir = paragraph.block.direction;
    field.dataset.testid = 'paragraph-text';
    field.style.background = colour;
    field.style.transform = `scale(${1 / enlargement})`;
    field.style.outlineWidth = `${1.5 * enlargement}px`;
    field.style.outlineOffset = `${3 * enlargement}px`;
    field.style.borderRadius = `${enlargement}px`;
    field.style.fontFamily = pieces[0]!.family;
    field.style.fontSize = enlarged(size);
    field.style.lineHeight = enlarged(pitch);
    // Fonts for typing are one em high, four fifths of it above the baseline.
    this.#pitch = pitch;
    this.#top = baseline - (pitch - size) / 2 - 0.8 * size;
    field.addEventListener('beforeinput', () => {
      this.#remember();
      this.#former ??= this.#read();
    });
    field.addEventListener('compositionend', () => this.#dress());
    field.addEventListener('input', (event) => {
      if (!(event as InputEvent).isComposing) this.#dress();
      if (this.#isJustified && this.alignment.peek() === null) this.#setAnew();
      this.#changed();
    });
    field.addEventListener('keydown', (event) => this.#key(event));
    document.addEventListener('selectionchange', this.#selected);

    this.#cover = this.element.cloneNode() as HTMLElement;
    this.#cover.append(cover);
    this.element.append(field);
    field.addEventListener('focus', () => this.#select(this.#selection.start, this.#selection.end));
    this.#newBelow = () => new PageBelow(this.view, angle === 0 ? below : null, colour, this.element);
    this.moveTo(view);
    this.#isJustified = isJustified && paragraph.block.direction === 'ltr';
    this.#room = Math.max(typing.reach.width, width);
    this.#place();
    this.#render(pieces);
    this.#height = field.offsetHeight;
    this.#written = JSON.stringify(this.#edited);
  }

  /** Shows it on its page, which may have left the screen meanwhile. */
  moveTo(view: PageView) {
    this.view = view;
    this.#caret?.close();
    this.#below?.close();
    view.element.append(this.#cover, this.element);
    this.#caret = new ScaledCaret(this.#field, view.element);
    this.#below = this.#newBelow();
  }

  /** Puts the caret where the pointer is, or to the end. */
  focus(at?: PressedPlace) {
    this.#field.focus({ preventScroll: true });
    const range = at && document.caretRangeFromPoint(at.x, at.y);
    if (!range || !this.#field.contains(range.startContainer)) return this.#select(Infinity, Infinity);
    const place = this.#placeOf(range.startContainer, range.startOffset);
    if (at.unit === 'letter') return this.#select(place, place);
    // The caret may have gone behind the letter.
    const isBehind = !this.#isUnder(at, place);
    const { start, end } = stretchAround(this.#field.textContent!, isBehind ? place - 1 : place, at.unit);
    this.#select(start, end);
  }

  #isUnder({ x }: PressedPlace, place: number) {
    const letter = document.createRange();
    letter.setStart(...this.#find(place));
    letter.setEnd(...this.#find(place + 1));
    const { left, right } = letter.getBoundingClientRect();
    return x >= left && x <= right;
  }

  /** As if it were typed at the caret. */
  type(letters: string) {
    document.execCommand('insertText', false, letters);
  }

  get isChanged() {
    return this.content !== this.#written;
  }

  /** All that would be written now. */
  get content() {
    return JSON.stringify(this.#edited);
  }

  get #edited() {
    return { newRuns: toRuns(this.#read()), alignment: this.alignment.peek() };
  }

  /** Changes the selected letters, or all when none are. */
  style(changes: Changes) {
    const { start, end } = this.#selection;
    const pieces = this.#read();
    this.#remember(true);
    const isAll = start === end;
    const styled = restyled(pieces, isAll ? 0 : start, isAll ? Infinity : end, changes);
    this.#render(styled);
    // Asked for from a field that is typed into, the letters stay selected until one returns.
    if (document.activeElement === this.#field) this.#select(start, end);
    this.looks.value = this.#looksAt(start);
    this.#lastInput = 0;
    this.#changed();
  }

  /** As it is now: chosen here, or else as the paragraph stands in the document. */
  get shownAlignment() {
    return this.alignment.value ?? this.typing.alignment;
  }

  get isJustified() {
    return this.typing.alignment === 'justified';
  }

  align(alignment: TypingFonts['alignment']) {
    const isAsBefore = alignment === this.typing.alignment || alignment === 'justified';
    this.alignment.value = isAsBefore ? null : alignment;
    this.#place();
    if (isAsBefore && this.#isSetAnew) this.#setAnew();
    const { start, end } = this.#selection;
    this.#render(this.#read());
    if (document.activeElement === this.#field) this.#select(start, end);
    this.#changed();
  }

  /** The field is as wide as lines may become, which is to where their alignment lets them grow. */
  #place() {
    const { alignment, column, indent, reach } = this.typing;
    const chosen = this.alignment.peek();
    const shown = chosen ?? alignment;
    const { left, width } = chosen ? column : reach;
    const { block, lines } = this.paragraph;
    const ems = tolerance[lines.length > 1 ? 'paragraph' : 'line'];
    // Lines that are justified no longer are broken anew.
    const spare = chosen && this.#isJustified ? 0 : ems * block.runs[0]!.size;
    const { style } = this.#field;
    style.textAlign = { leftEdge: 'left', middle: 'center', rightEdge: 'right', justified: '' }[shown];
    style.width = enlarged((chosen ? width : this.#room) + spare);
    // Lines that begin where they did have their own distance from there.
    const isAligned = chosen !== null || alignment === 'middle' || alignment === 'rightEdge';
    const spareBefore = { leftEdge: 0, middle: spare / 2, rightEdge: spare, justified: 0 }[shown];
    style.left = points(isAligned ? left - spareBefore : 0);
    const indentation = isAligned ? 0 : indent;
    style.paddingInlineStart = enlarged(indentation);
    style.textIndent = enlarged(-indentation);
  }

  /**
   * Writes the text into the document. Typing can go on: what is written next takes the place of this,
   * as the editor knows the paragraph as it was when it was opened.
   */
  async apply() {
    const { document: file, index } = this.view;
    const page = index.peek();
    const { id: blockId, objectIds, runs } = this.paragraph.block;
    const edited = this.#edited;
    const replaced = replacedIn(runs, this.#read());
    const former = this.#written;
    this.#written = JSON.stringify(edited);
    try {
      await changeText(
        file,
        (changed) => changed === page,
        (drawings) => applyTextEdit(file.id, page, { blockId, objectIds, ...edited, replaced }, drawings),
        () => stateToReplace(file, this.#writtenState),
      );
      this.#writtenState = file.state;
      this.#hideWritten();
    } catch (failure) {
      this.#written = former;
      throw failure;
    }
  }

  /** Its lines are on the page now, and may be taken back. */
  #hideWritten() {
    const { offsetWidth, offsetHeight, style } = this.#field;
    const cover = document.createElement('div');
    const pixels = (enlargement * this.view.element.offsetWidth) / this.view.page.peek().width;
    cover.className = 'paragraph-cover';
    Object.assign(cover.style, {
      left: style.left,
      top: style.top,
      width: points(offsetWidth / pixels),
      height: points(offsetHeight / pixels),
      background: style.background,
    });
    this.#cover.append(cover);
  }

  /** Stays to be seen, and takes nothing any more. */
  freeze() {
    this.#field.contentEditable = 'false';
    this.#field.blur();
    this.#caret?.hide();
  }

  thaw() {
    this.#field.contentEditable = 'plaintext-only';
    this.focus();
  }

  close() {
    document.removeEventListener('selectionchange', this.#selected);
    this.#cover.remove();
    this.element.remove();
    this.#below?.close();
    this.#caret?.close();
  }

  /** Called whenever there is something new. */
  onChange = () => {};

  /** Gives new letters the looks that they will have on the page: the web view has its own rules. */
  #dress() {
    const former = this.#former;
    if (!former) return;
    this.#former = undefined;
    const present = this.#read();
    const { focusNode, focusOffset } = getSelection()!;
    const caret = this.#placeOf(focusNode!, focusOffset);
    const gone = this.#gone?.place === this.#selection.start ? this.#gone.piece : undefined;
    const text = present.map((piece) => piece.text).join('');
    const pieces = retyped(former, text, caret, gone);
    const deleted = firstGone(former, pieces);
    this.#gone = deleted && { piece: deleted, place: caret };
    if (areAlike(pieces, present) || pieces.length === 0) return;
    this.#render(pieces);
    this.#select(caret, caret);
  }

  /** Blanks that were made wider for the old lines get their own width back, from this line on. */
  #setAnew() {
    this.#field.style.textAlign = 'justify';
    const spans = [...this.#pieces.keys()] as HTMLElement[];
    const focus = getSelection()?.focusNode;
    let first = Math.max(
      spans.findIndex((span) => span.contains(focus ?? null)),
      0,
    );
    while (first > 0 && !this.#pieces.get(spans[first]!)!.break) first--;
    spans.forEach((span, index) => {
      const piece = this.#pieces.get(span)!;
      // Lines above it stay as they are, though they have to fit exactly now.
      const spacing = index < first ? piece.wordSpacing - (this.#isSetAnew ? 0 : slack) : 0;
      if (piece.wordSpacing === spacing) return;
      piece.wordSpacing = spacing;
      span.style.wordSpacing = enlarged(spacing);
    });
    this.#field.style.width = enlarged(this.#room);
    this.#isSetAnew = true;
  }

  #changed() {
    const lacking = new Set<string>();
    for (const { text, letters, changes } of this.#read())
      for (const letter of changes.fontFamily ? '' : text)
        if (!/[\s\u200b\u00ad]/.test(letter) && !letters.has(letter)) lacking.add(letter);
    for (const { run } of this.#pieces.values()) for (const letter of run.text) lacking.delete(letter);
    this.missing.value = [...lacking].join(' ');
    // Nothing moves up into the place of a paragraph that is gone.
    const growth = this.#field.textContent!.trim() ? this.#field.offsetHeight - this.#height : 0;
    this.#below?.moveBy(growth / enlargement);
    this.onChange();
  }

  #toLineEnd(extend: boolean) {
    const selection = getSelection()!;
    selection.modify(extend ? 'extend' : 'move', 'forward', 'lineboundary');
    const place = this.#placeOf(selection.focusNode!, selection.focusOffset);
    const end = endOfLine(this.#field.textContent, place);
    if (end === place) return;
    if (extend) selection.extend(...this.#find(end));
    else selection.collapse(...this.#find(end));
  }

  #key(event: KeyboardEvent) {
    if (event.key === 'End' && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      return this.#toLineEnd(event.shiftKey);
    }
    this.useShortcut(event);
  }

  /** Also for those that are pressed in the panel: they mean this text, not the document. */
  useShortcut(event: KeyboardEvent) {
    const key = event.key.toLowerCase();
    const isUndo = event.ctrlKey && key === 'z' && !event.shiftKey;
    const isRedo = event.ctrlKey && (key === 'y' || (key === 'z' && event.shiftKey));
    const isStyle = event.ctrlKey && (key === 'b' || key === 'i');
    if (!isUndo && !isRedo && !isStyle) return;
    event.preventDefault();
    const looks = this.looks.peek();
    if (isUndo) this.#step(this.#past, this.#future);
    else if (isRedo) this.#step(this.#future, this.#past);
    else if (looks) this.style(key === 'b' ? { bold: !looks.bold } : { italic: !looks.italic });
  }

  #step(from: State[], to: State[]) {
    const state = from.pop();
    if (!state) return;
    to.push({ pieces: this.#read(), ...this.#selection });
    this.#gone = undefined;
    this.#render(state.pieces);
    this.#select(state.start, state.end);
    this.#lastInput = 0;
    this.#changed();
  }

  #remember(always = false) {
    const now = Date.now();
    if (always || now - this.#lastInput > rest) this.#past.push({ pieces: this.#read(), ...this.#selection });
    this.#lastInput = now;
    this.#future = [];
  }

  #render(pieces: readonly ShapedPiece[]) {
    this.#pieces.clear();
    const isChosen = this.alignment.peek() !== null;
    const isAligned = isChosen || ['middle', 'rightEdge'].includes(this.typing.alignment);
    const beginsWithBreak = (next?: ShapedPiece) => !next || next.text.startsWith('\n');
    const beginsLine = (former?: ShapedPiece) => !former || former.break || former.text.endsWith('\n');
    const spans = pieces.map((piece, index) => {
      const span = document.createElement('span');
      const { run, changes, family } = piece;
      const { color = run.color, fontSize = run.size, fontFamily } = changes;
      const { bold, italic } = changes;
      span.textContent = piece.text;
      span.style.fontFamily = fontFamily ? familyOf(fontFamily) : family;
      span.style.fontSize = enlarged(fontSize);
      // Larger letters need more room above them.
      const growth = Math.max(fontSize / run.size, 1);
      if (growth > 1) span.style.lineHeight = enlarged(this.#pitch * growth);
      span.style.color = `rgb(${color.r} ${color.g} ${color.b})`;
      // The font itself is bold or slanted already where the document's is.
      if (bold && (fontFamily || !run.fontFlags.bold)) span.style.fontWeight = '700';
      if (italic && (fontFamily || !run.fontFlags.italic)) span.style.fontStyle = 'italic';
      // How far the old lines were moved in counts no more when they are aligned anew.
      const shift = isAligned && beginsLine(pieces[index - 1]) ? 0 : piece.shift;
      span.style.marginInlineStart = enlarged(shift);
      // Nor do blanks behind the last word.
      const blanks = isAligned && beginsWithBreak(pieces[index + 1]) ? / *$/.exec(piece.text)![0].length : 0;
      span.style.marginInlineEnd = enlarged(-blanks * piece.blank);
      span.style.top = enlarged(piece.drop);
      span.style.wordSpacing = enlarged(isChosen && this.#isJustified ? 0 : piece.wordSpacing);
      span.style.letterSpacing = enlarged(piece.letterSpacing);
      this.#pieces.set(span, piece);
      return span;
    });
    this.#field.replaceChildren(...spans);
    // The first line stays where it is.
    const { run, changes } = pieces[0]!;
    const growth = Math.max((changes.fontSize ?? run.size) / run.size, 1);
    this.#field.style.top = points(this.#top - (growth - 1) * (this.#pitch / 2 + 0.3 * run.size));
  }

  /** What stands there now; what the web view has put beside the pieces belongs to those before it. */
  #read(): ShapedPiece[] {
    const read: ShapedPiece[] = [];
    let piece = this.#pieces.values().next().value!;
    const add = (node: Node) => {
      piece = this.#pieces.get(node) ?? piece;
      const text = node instanceof HTMLBRElement ? '\n' : node instanceof Text ? node.data : '';
      if (text) {
        read.push({ ...piece, text });
        piece = { ...piece, break: undefined, shift: 0 };
      }
      node.childNodes.forEach(add);
    };
    this.#field.childNodes.forEach(add);
    return read;
  }

  #selected = () => {
    const selection = getSelection();
    if (!selection?.rangeCount || !this.#field.contains(selection.anchorNode)) return;
    const range = selection.getRangeAt(0);
    const start = this.#placeOf(range.startContainer, range.startOffset);
    this.#selection = { start, end: start + range.toString().length };
    // What is typed at a caret looks like the letter before it.
    const gone = range.collapsed && this.#gone?.place === start ? this.#gone.piece : undefined;
    const looks = gone ? looksOf(gone) : this.#looksAt(range.collapsed ? Math.max(start - 1, 0) : start);
    // Another value would draw the panel anew, for every letter.
    if (JSON.stringify(looks) !== JSON.stringify(this.looks.peek())) this.looks.value = looks;
  };

  #looksAt(place: number): Looks | undefined {
    let end = 0;
    const pieces = this.#read();
    const piece = pieces.find(({ text }) => (end += text.length) > place) ?? pieces.at(-1);
    return piece && looksOf(piece);
  }

  /** How many letters stand before it. */
  #placeOf(node: Node, offset: number) {
    const before = document.createRange();
    before.setStart(this.#field, 0);
    before.setEnd(node, offset);
    return before.toString().length;
  }

  #find(place: number): [Node, number] {
    const texts = document.createTreeWalker(this.#field, NodeFilter.SHOW_TEXT);
    let left = place;
    let last: Text | undefined;
    while (texts.nextNode()) {
      last = texts.currentNode as Text;
      if (left <= last.length) return [last, left];
      left -= last.length;
    }
    return last ? [last, last.length] : [this.#field, 0];
  }

  #select(start: number, end: number) {
    getSelection()!.setBaseAndExtent(...this.#find(start), ...this.#find(end));
  }
}
