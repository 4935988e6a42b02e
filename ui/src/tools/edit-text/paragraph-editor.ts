import { signal } from '@preact/signals';
import { combinationOf } from '../../actions/keys';
import { steps } from '../../actions/typing-steps';
import { type TextEdit, type TypedLines, applyTextEdit, typedLines } from '../../bridge/text';
import { stateToReplace } from '../../documents/state-to-replace';
import type { PageText } from '../../text/page-text';
import { textOf } from '../../text/page-texts';
import { changeText } from '../../text/text-changes';
import type { PageView } from '../../viewer/layers';
import { paperColour } from '../../viewer/paper-colour';
import { elementAt, putAt } from '../../viewer/places';
import { ScaledCaret } from '../../viewer/scaled-caret';
import { newElement } from '../../widgets/element';
import { MovedParts } from './moved-parts';
import { type NextColumn, NextColumns, coverOf } from './next-columns';
import {
  type Changes,
  areAlike,
  firstGone,
  part,
  replacedIn,
  restyled,
  retyped,
  toRuns,
  withoutBreaks,
  withoutLastFeed,
} from './edited-text';
import { piecesOf } from './paragraph-pieces';
import type { SetPiece } from './set-lines';
import { type PressedPlace, TypedField } from './typed-field';
import { TypedSheet } from './typed-sheet';
import { type TypingFonts, typingFonts } from './typing-fonts';
import type { TypingPlace } from './typing-places';

/** Without a family it is the document's own font. */
type Looks = Required<Omit<Changes, 'fontFamily'>> & Pick<Changes, 'fontFamily'>;

function looksOf({ run, changes, lineSize }: SetPiece): Looks {
  const { bold, italic } = run.fontFlags;
  return { color: run.color, fontSize: lineSize, bold, italic, fontFamily: undefined, ...changes };
}

/** As large as was chosen, until the engine has set it. */
function resized(piece: SetPiece): SetPiece {
  const { fontSize = piece.lineSize } = piece.changes;
  return { ...piece, size: (piece.size * fontSize) / piece.lineSize, lineSize: fontSize };
}

type EditedBlock = Pick<TextEdit, 'blockId' | 'objectIds' | 'cell'>;

const blockOf = ({ block, isEmptyCell }: TypingPlace): EditedBlock => ({
  blockId: block.id,
  objectIds: block.objectIds,
  ...(isEmptyCell && { cell: block.cell! }),
});

interface State {
  pieces: SetPiece[];
  start: number;
  end: number;
}

/** In milliseconds: what is typed without a rest is undone together. */
const rest = 700;
/** In milliseconds: so long nobody minds that lines are not set. */
const shortWait = 400;

/** One paragraph of a page, to be typed into where it stands and as it looks. */
export class ParagraphEditor {
  readonly element = newElement('div', { className: 'paragraph-editor' });
  /** Hides the former text. What moves up from below is shown over it, and the new text over both. */
  #cover = newElement('div');
  #otherCovers = newElement('div');
  readonly alignment = signal<TextEdit['alignment']>(null);
  /** Of the letters at the caret, or of those that are selected. */
  readonly looks = signal<Looks | undefined>(undefined);
  /** Letters that the document's font lacks. */
  readonly missing = signal('');
  /** Why the page cannot take the text as it is now. */
  readonly refusal = signal<unknown>(undefined);

  #sheet: TypedSheet;
  #field: TypedField;
  #caret?: ScaledCaret;
  #selection = { start: 0, end: 0 };
  /** As it was before the letters that are being typed. */
  #former?: SetPiece[];
  /** What was deleted last, where that was a text of its own, and the place. */
  #gone?: { piece: SetPiece; place: number };
  /** Whether it is being asked for them, and the text has changed since. */
  #asking?: 'once' | 'again';
  /** What the page has in place of the paragraph, once this was written into it. */
  #block: EditedBlock;
  #moved?: MovedParts;
  #nextColumns!: NextColumns;
  #colour: string;
  #past: State[] = [];
  #future: State[] = [];
  #lastInput = 0;
  /** As the document has it. */
  #written: string;
  /** The document's, after this text was last written into it. */
  #writtenState?: number;

  static async open(view: PageView, text: PageText, paragraph: TypingPlace) {
    const { document: file, index, page } = view;
    const shown = page.peek();
    const { id, objectIds } = paragraph.block;
    const fonts = await typingFonts(file.id, index.peek(), objectIds.length > 0 ? objectIds : [id]);
    const pieces = piecesOf(text, paragraph, fonts);
    const edit = { ...blockOf(paragraph), newRuns: toRuns(pieces), replaced: [], alignment: null };
    const set = await typedLines(file.id, { page: index.peek(), edit });
    if (page.peek() !== shown) return undefined;
    return new ParagraphEditor(view, paragraph, pieces, set, fonts);
  }

  private constructor(
    public view: PageView,
    readonly paragraph: TypingPlace,
    pieces: readonly SetPiece[],
    set: TypedLines,
    private typing: TypingFonts,
  ) {
    const { bbox, direction, runs } = paragraph.block;
    const { size, color } = runs[0]!;
    const { width, height } = view.page.peek();
    const colour = paperColour(view.element, bbox, color);
    this.#block = blockOf(paragraph);
    const isLevel = set.turn % 180 === 0;
    const length = isLevel ? bbox.width * width : bbox.height * height;
    const { family } = pieces[0]!;
    this.#sheet = new TypedSheet(size, paragraph.isEmptyCell ? size / 2 : length, family, direction, colour);
    if (!paragraph.isEmptyCell) this.#cover.append(coverOf(bbox, colour));
    this.#cover.append(this.#otherCovers);

    const { field } = this.#sheet;
    this.#field = new TypedField(field, (shown) => this.#sheet.spansOf(shown));
    field.contentEditable = 'plaintext-only';
    field.spellcheck = false;
    field.role = 'textbox';
    field.ariaMultiLine = 'true';
    field.dataset.testid = 'paragraph-text';
    field.addEventListener('beforeinput', () => {
      this.#remember();
      this.#former ??= this.#field.read();
    });
    field.addEventListener('compositionend', () => {
      this.#dress();
      this.#changed();
    });
    field.addEventListener('input', (event) => {
      if ((event as InputEvent).isComposing) return;
      this.#dress();
      // It may be more than a line has room for.
      if ((event as InputEvent).inputType === 'insertFromPaste') this.#loosen();
      this.#changed();
    });
    field.addEventListener('keydown', (event) => this.#key(event));
    document.addEventListener('selectionchange', this.#selected);

    this.element.append(this.#sheet.element);
    field.addEventListener('focus', () => this.#field.select(this.#selection.start, this.#selection.end));
    this.#colour = colour;
    this.moveTo(view);
    this.#field.show(pieces);
    this.#stand(set);
    this.#written = JSON.stringify(this.#edited);
  }

  /** Shows it on its page, which may have left the screen meanwhile. */
  moveTo(view: PageView) {
    this.view = view;
    this.#caret?.close();
    this.#moved?.close();
    view.element.append(this.#cover, this.element);
    this.#caret = new ScaledCaret(this.#field.element, view.element);
    this.#moved = new MovedParts(view, this.#colour, this.element);
    this.#nextColumns = new NextColumns(view);
  }

  /** Puts the caret where the pointer is, or to the end. */
  focus(at?: PressedPlace) {
    const { element } = this.#field;
    element.contentEditable = 'plaintext-only';
    element.focus({ preventScroll: true });
    const { start, end } = (at && this.#field.stretchAt(at)) ?? { start: Infinity, end: Infinity };
    this.#field.select(start, end);
  }

  get isChanged() {
    return this.content !== this.#written;
  }

  /** All that would be written now. */
  get content() {
    return JSON.stringify(this.#edited);
  }

  get #edited() {
    return { newRuns: toRuns(this.#typed), alignment: this.alignment.peek() };
  }

  get #typed() {
    return withoutLastFeed(this.#field.read());
  }

  /** Changes the selected letters, or all when none are. */
  style(changes: Changes) {
    const { start, end } = this.#selection;
    const pieces = this.#field.read();
    this.#remember(true);
    const isAll = start === end;
    const styled = restyled(pieces, isAll ? 0 : start, isAll ? Infinity : end, changes);
    this.#field.show(styled.map(resized));
    // Asked for from a field that is typed into, the letters stay selected until one returns.
    if (this.#field.hasFocus) this.#field.select(start, end);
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
    this.#changed();
  }

  /** Asks how the text stands now. While the answer is under way, typing goes on. */
  async #setLines() {
    if (this.#asking) return void (this.#asking = 'again');
    const { document: file, index } = this.view;
    do {
      this.#asking = 'once';
      const isWritten = this.#writtenState !== undefined;
      const replaced = isWritten ? [] : replacedIn(this.paragraph.block.runs, this.#typed);
      const newRuns = toRuns(isWritten ? withoutBreaks(this.#typed) : this.#typed);
      const edit = { ...this.#block, newRuns, alignment: this.alignment.peek(), replaced, isWritten };
      const waiting = setTimeout(() => this.#loosen(), shortWait);
      let refusal: unknown;
      const answer = await typedLines(file.id, { page: index.peek(), edit })
        .then(async (set) => ({ set, columns: await this.#nextColumns.load(set) }))
        .catch((reason) => void (refusal = reason));
      clearTimeout(waiting);
      this.refusal.value = refusal;
      if (!this.element.isConnected || this.#former) continue;
      if (answer) this.#stand(answer.set, answer.columns);
      else this.#loosen();
    } while ((this.#asking as string) === 'again');
    this.#asking = undefined;
  }

  #loosen() {
    this.#sheet.loosen(this.shownAlignment);
    this.#caret?.show();
  }

  /** Shows the text in these lines, and what becomes of the columns that it goes on in. */
  #stand(set: TypedLines, columns: readonly NextColumn[] = []) {
    const typed = this.#field.read();
    const length = typed.reduce((sum, { text }) => sum + text.length, 0);
    const all = [...typed, ...columns.flatMap((column) => column.pieces)];
    const placed = this.#sheet.set(all, set);
    if (!placed) return;
    const { origin, turn, moved } = set;
    putAt(this.element, { ...origin, width: 0, height: 0 });
    this.element.style.transform = `rotate(${turn}deg)`;
    // It has not been told of the last letter yet.
    this.#selected();
    const { start, end } = this.#selection;
    const pieces = part(placed, 0, length);
    // An empty text keeps its place, and what new letters will look like.
    if (pieces.length > 0) this.#field.show(pieces);
    this.#field.element.classList.toggle('typed-on', this.#isOverleaf(end));
    if (pieces.length > 0 && this.#field.hasFocus) this.#field.select(start, end);
    this.#sheet.showBeside(placed, length);
    this.#otherCovers.replaceChildren(...columns.map(({ cover }) => cover));
    if (turn === 0) this.#moved?.move(moved);
  }

  /** Whether what stands there goes to the next page. People see it as long as they type there. */
  #isOverleaf(place: number) {
    const here = this.#field.read().filter((piece) => !piece.isOverleaf);
    return place > here.reduce((length, { text }) => length + text.length, 0);
  }

  /**
   * Writes the text into the document. Typing can go on: what is written next takes the place of this,
   * as the editor knows the paragraph as it was when it was opened.
   */
  async apply() {
    const { document: file, index } = this.view;
    const page = index.peek();
    const edited = this.#edited;
    const replaced = replacedIn(this.paragraph.block.runs, this.#typed);
    const edit = { ...blockOf(this.paragraph), ...edited, replaced };
    const former = this.#written;
    this.#written = JSON.stringify(edited);
    try {
      await changeText(
        file,
        (changed) => changed === page,
        (drawings) => applyTextEdit(file.id, { page, edit, drawings }),
        () => stateToReplace(file, this.#writtenState),
      );
      this.#writtenState = file.state;
      this.#hideWritten();
      void this.#findWritten();
    } catch (failure) {
      this.#written = former;
      throw failure;
    }
  }

  /** From now on the page has this text in place of the paragraph. */
  async #findWritten() {
    const { document: file, page } = this.view;
    const { left, top } = this.element.style;
    const text = await textOf(file, page.peek());
    const nearest = text?.nearest(parseFloat(left) / 100, parseFloat(top) / 100);
    const written = nearest && text?.paragraphAt(nearest.character);
    if (written) this.#block = { blockId: written.block.id, objectIds: written.block.objectIds };
  }

  /** Its lines are on the page now, and may be taken back. */
  #hideWritten() {
    const page = this.view.element.getBoundingClientRect();
    const { x, y, width, height } = this.#field.element.getBoundingClientRect();
    const place = {
      x: (x - page.x) / page.width,
      y: (y - page.y) / page.height,
      width: width / page.width,
      height: height / page.height,
    };
    const cover = elementAt(place, 'paragraph-cover');
    cover.style.background = this.#colour;
    this.#cover.append(cover);
  }

  /** Stays to be seen, and takes nothing any more. */
  freeze() {
    this.#field.element.contentEditable = 'false';
    this.#field.element.blur();
    this.#caret?.hide();
  }

  get isFrozen() {
    return this.#field.element.contentEditable === 'false';
  }

  close() {
    document.removeEventListener('selectionchange', this.#selected);
    this.#cover.remove();
    this.element.remove();
    this.#moved?.close();
    this.#caret?.close();
  }

  /** Called whenever there is something new. */
  onChange = () => {};

  /** Gives new letters the looks that they will have on the page: the web view has its own rules. */
  #dress() {
    const former = this.#former;
    if (!former) return;
    this.#former = undefined;
    const present = this.#field.read();
    const { focusNode, focusOffset } = getSelection()!;
    const caret = this.#field.placeOf(focusNode!, focusOffset);
    const gone = this.#gone?.place === this.#selection.start ? this.#gone.piece : undefined;
    const text = present.map((piece) => piece.text).join('');
    const pieces = retyped(former, text, caret, gone);
    const deleted = firstGone(former, pieces);
    this.#gone = deleted && { piece: deleted, place: caret };
    if (areAlike(pieces, present) || pieces.length === 0) return;
    this.#field.show(pieces);
    this.#field.select(caret, caret);
  }

  #changed() {
    const lacking = new Set<string>();
    for (const { text, letters, changes } of this.#field.read())
      for (const letter of changes.fontFamily ? '' : text)
        if (!/[\s\u200b\u00ad]/.test(letter) && !letters.has(letter)) lacking.add(letter);
    for (const { run } of this.#field.shown) for (const letter of run.text) lacking.delete(letter);
    this.missing.value = [...lacking].join(' ');
    void this.#setLines();
    this.onChange();
  }

  #key(event: KeyboardEvent) {
    if (event.key === 'End' && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      return this.#field.goToLineEnd(event.shiftKey);
    }
    this.useShortcut(event);
  }

  /** Also for those that are pressed in the panel: they mean this text, not the document. */
  useShortcut(event: KeyboardEvent) {
    const keys = combinationOf(event);
    const step = steps[keys];
    if (!step && !['ctrl+b', 'ctrl+i'].includes(keys)) return;
    event.preventDefault();
    const looks = this.looks.peek();
    if (step === 'undo') this.#step(this.#past, this.#future);
    else if (step) this.#step(this.#future, this.#past);
    else if (looks) this.style(keys === 'ctrl+b' ? { bold: !looks.bold } : { italic: !looks.italic });
  }

  #step(from: State[], to: State[]) {
    const state = from.pop();
    if (!state) return;
    to.push({ pieces: this.#field.read(), ...this.#selection });
    this.#gone = undefined;
    this.#field.show(state.pieces);
    this.#field.select(state.start, state.end);
    this.#lastInput = 0;
    this.#changed();
  }

  #remember(always = false) {
    const now = Date.now();
    if (always || now - this.#lastInput > rest) this.#past.push({ pieces: this.#field.read(), ...this.#selection });
    this.#lastInput = now;
    this.#future = [];
  }

  #selected = () => {
    const selection = getSelection();
    if (!selection?.rangeCount || !this.#field.element.contains(selection.anchorNode)) return;
    const range = selection.getRangeAt(0);
    const start = this.#field.placeOf(range.startContainer, range.startOffset);
    this.#selection = { start, end: start + range.toString().length };
    // What is typed at a caret looks like the letter before it.
    const gone = range.collapsed && this.#gone?.place === start ? this.#gone.piece : undefined;
    const looks = gone ? looksOf(gone) : this.#looksAt(range.collapsed ? Math.max(start - 1, 0) : start);
    // Another value would draw the panel anew, for every letter.
    if (JSON.stringify(looks) !== JSON.stringify(this.looks.peek())) this.looks.value = looks;
  };

  #looksAt(place: number): Looks | undefined {
    let end = 0;
    const pieces = this.#field.read();
    const piece = pieces.find(({ text }) => (end += text.length) > place) ?? pieces.at(-1);
    return piece && looksOf(piece);
  }
}
