import { type ReadonlySignal, computed, effect, signal } from '@preact/signals';
import { onKeys } from '../../actions/keys';
import { activeDocument } from '../../documents/documents';
import type { OpenDocument } from '../../documents/open-document';
import { copiedText } from '../../text/copied-text';
import { textOf } from '../../text/page-texts';
import { unitOf } from '../../text/text-dragging';
import { failureText, isFailure } from '../../bridge/failure-text';
import { isScanned } from '../../bridge/text';
import type { PageLayer, PageView } from '../../viewer/layers';
import { startPageTool } from '../../viewer/page-tool';
import { type Rect, putAt } from '../../viewer/places';
import { showPlace } from '../../viewer/viewer-view';
import { listen, newElement } from '../../widgets/element';
import { FileFailure, attempt, notifyFailure, withdrawFailure } from '../../widgets/notices';
import { keepKeysUntil } from '../../widgets/tasks';
import { showTool } from '../../workspace/use-tool';
import { checkWordAt, correctWordAt } from '../recognize-text/word-correction';
import { ParagraphEditor } from './paragraph-editor';
import { text } from './texts';
import type { PressedPlace } from './typed-field';
import { type TypingPlace, beginsAt, ownCell, paragraphAt, paragraphBeside, typingPlaces } from './typing-places';

const current = signal<ParagraphEditor | undefined>(undefined);
/** The one that people type into. */
export const openEditor: ReadonlySignal<ParagraphEditor | undefined> = computed(() => current.value);

const typedName = 'paragraph';

/** Where the focus may be while a paragraph is typed. */
const ownPlaces = '.paragraph-editor, .tool-panel';

/** Ends when what was typed before is written: the next paragraph is read from the page after that. */
let writing: Promise<unknown> = Promise.resolve();
/** What people asked for last: a paragraph that is still being opened gives way to it. */
let wanted = {};

let ended: Promise<unknown> = Promise.resolve();
/** Where people typed last: Tab leads on from there. */
let lastTyped: Pick<ParagraphEditor, 'view' | 'paragraph'> | undefined;

/** Takes the text over and ends the typing; if it cannot be written, that goes on. */
export function endEditing(): Promise<void> {
  wanted = {};
  return (ended = takeOver());
}

async function takeOver() {
  const editor = current.peek();
  if (!editor) return;
  current.value = undefined;
  editor.freeze();
  await editor.view.document.typed.takeOver(typedName);
  await writing;
  // What could not be written is still being typed.
  if (current.peek() !== editor && unwritten.get(editor.view.document) !== editor) putAway(editor);
}

/** Why its text could not be written matters to nobody any more. */
function putAway(editor: ParagraphEditor) {
  editor.close();
  withdrawFailure(editor, editor.view.document);
}

/** Their text may still be on its way into the document. */
const givenUp = new WeakSet<ParagraphEditor>();

export function giveUpEditing() {
  const editor = current.peek();
  if (!editor) return;
  givenUp.add(editor);
  editor.view.document.typed.forget(typedName);
  current.value = undefined;
  putAway(editor);
  editor.view.viewer.focus();
}

/**
 * The document counts as changed from the first letter, and saving takes it over. Whoever saves goes on
 * typing; a dialog that needs the text ends that.
 */
function follow(editor: ParagraphEditor) {
  const { typed } = editor.view.document;
  const write = () => {
    writing = apply(editor);
    if (!document.activeElement?.closest(ownPlaces)) void takeOver();
    return writing;
  };
  editor.onChange = () => {
    // Telling it again for every letter would draw half the window anew.
    const isTold = typed.isWaiting(typedName);
    if (editor.isChanged === isTold) return;
    if (isTold) typed.forget(typedName);
    else typed.set(typedName, '', write);
  };
  editor.element.addEventListener('keydown', (event) => {
    // With Shift, the web view has no name for this key.
    if (event.code === 'Tab' && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      return open(editor.view, (page) => paragraphBeside(page, editor.paragraph, event.shiftKey ? -1 : 1));
    }
    if (event.key !== 'Escape') return;
    event.preventDefault();
    editor.view.viewer.focus();
    void endEditing();
  });
}

/** What could not be written. Escape takes it over as long as something can come of that. */
const refused = new WeakMap<ParagraphEditor, string>();
/** The same in documents that people have left: it goes on when they return. */
const unwritten = new WeakMap<OpenDocument, ParagraphEditor>();

function apply(editor: ParagraphEditor) {
  const { document } = editor.view;
  const write = async () => {
    try {
      await editor.apply();
    } catch (failure) {
      if (givenUp.has(editor)) return;
      // Nothing that was typed is lost.
      if (document === activeDocument.peek()) {
        if (!current.peek()) editor.focus();
        current.value = editor;
      } else {
        unwritten.set(document, editor);
      }
      editor.onChange();
      refused.set(editor, editor.content);
      // It is told once, above the pages.
      editor.refusal.value = undefined;
      returnTo(views.get(editor.view.page.peek().id));
      throw withPlace(failure, editor);
    }
    await newPicture(editor.view);
  };
  return attempt(editor, write, document);
}

/** People may read another page by now. */
function withPlace(failure: unknown, editor: ParagraphEditor) {
  // These concern the whole document.
  if (isFailure(failure, 'SignedDocumentReadOnly', 'ForbiddenByOwner')) return failure;
  const { document, page, index } = editor.view;
  const show = () => {
    showTool('edit-text');
    showPlace(document, { page: page.peek(), rect: editor.paragraph.block.bbox });
    if (current.peek() === editor) editor.focus();
  };
  const reason = failureText(failure);
  const message = document.pages.peek().length > 1 ? text().onPage(index.peek() + 1, reason) : reason;
  return new FileFailure(`${message} ${text().wayOut}`, editor, [{ label: text().show, run: show }]);
}

/** Pages that are near the screen, by their ids. */
const views = new Map<number, PageView>();

/** What could not be written stands on its page again as soon as that is shown. */
function returnTo(view: PageView | undefined) {
  const editor = current.peek();
  if (view && editor && editor.view !== view && editor.view.page.peek().id === view.page.peek().id)
    editor.moveTo(view);
}

/** What was typed stays to be seen until the page is drawn with it. */
async function newPicture({ drawn, page }: PageView) {
  const longest = 3000;
  for (let waited = 0; waited < longest && drawn.peek() !== page.peek().look; waited += 16)
    await new Promise(requestAnimationFrame);
}

type Find = (places: readonly TypingPlace[]) => TypingPlace | undefined;

function open(view: PageView, find: Find, at?: PressedPlace) {
  keepKeysUntil(view.document, openNext(view, find, at)).catch(notifyFailure);
}

async function openNext(view: PageView, find: Find, at?: PressedPlace) {
  const asked = (wanted = {});
  await takeOver();
  await writing;
  const refusedOne = current.peek();
  if (refusedOne && refused.has(refusedOne)) {
    // What is typed now is meant for another paragraph, and must not go into this one.
    return refusedOne.freeze();
  }
  if (refusedOne || wanted !== asked) return;
  const pageText = await textOf(view.document, view.page.peek());
  const paragraph = pageText && find(await typingPlaces(view, pageText));
  if (wanted !== asked) return;
  if (!paragraph) return view.viewer.focus();
  if ((await correct(view, at)) || paragraph.block.runs.every(isScanned)) return;
  const editor = await ParagraphEditor.open(view, pageText, paragraph);
  if (!editor) return;
  if (wanted !== asked) return editor.close();
  follow(editor);
  current.value = editor;
  lastTyped = { view, paragraph };
  editor.focus(at);
}

const frames = new WeakMap<TypingPlace, HTMLElement>();

/** Tab leads on from there as from its frame. */
function leadOn(event: KeyboardEvent) {
  const isOnPages = (event.target as Element).matches('.viewer');
  if (!lastTyped || !isOnPages || event.code !== 'Tab' || event.ctrlKey || event.altKey) return;
  const { view } = lastTyped;
  if (views.get(view.page.peek().id) !== view) return;
  event.preventDefault();
  keysWaitFor(goOnFrom(lastTyped, event.shiftKey ? -1 : 1));
  lastTyped = undefined;
}

async function goOnFrom({ view, paragraph }: NonNullable<typeof lastTyped>, step: 1 | -1) {
  await ended;
  const text = await textOf(view.document, view.page.peek());
  const places = text ? await typingPlaces(view, text) : [];
  const next = paragraphBeside(places, paragraph, step) ?? paragraphBeside(places, paragraph, 0);
  if (next) frames.get(next)?.focus();
}

/** What people see of a scan is a picture: only what was read there can be changed. */
async function correct(view: PageView, at?: PressedPlace): Promise<boolean> {
  const point = at && view.viewer.pointAt(at.x, at.y);
  return point ? correctWordAt(view, point) : false;
}

function frameOf(view: PageView, paragraph: TypingPlace, cell: Rect | undefined, words: string) {
  const frame = newElement('div', { className: 'paragraph-frame', role: 'button', ariaLabel: words });
  frame.classList.toggle('cell', cell !== undefined);
  frame.classList.toggle('slanted', paragraph.band !== undefined);
  frame.dataset.testid = 'paragraph';
  if (!paragraph.block.overImage) frame.tabIndex = 0;
  if (paragraph.band) paragraph.band.cover(frame);
  else putAt(frame, cell ?? paragraph.block.bbox);
  frames.set(paragraph, frame);
  const find = (places: readonly TypingPlace[]) =>
    places.find(({ block }) => beginsAt(block.bbox, paragraph.block.bbox));
  frame.addEventListener('keydown', onKeys({ Enter: () => open(view, find) }));
  return frame;
}

/** Paragraphs that can be typed into show their frame under the pointer. */
const layerFor = (document: OpenDocument): PageLayer => ({
  kind: 'tool',
  show(view) {
    if (view.document !== document) return undefined;
    const layer = newElement('div', { className: 'paragraph-frames' });
    view.element.append(layer);
    const press = (event: PointerEvent) => {
      if (event.button !== 0) return;
      lastTyped = undefined;
      const unit = unitOf(event);
      const editor = current.peek();
      // Another one stays to be seen until its text is written.
      const isTyped = editor?.element.contains(event.target as Element);
      if (isTyped && !editor!.isFrozen) return;
      event.preventDefault();
      if (isTyped) return editor!.focus({ x: event.clientX, y: event.clientY, unit });
      const point = view.viewer.pointAt(event.clientX, event.clientY, view.page.peek())!;
      // What people see there may have moved while they typed above it.
      open(view, (text) => paragraphAt(text, point), { x: event.clientX, y: event.clientY, unit });
    };
    const stopPresses = listen(view.element, 'pointerdown', press);
    const { id } = view.page.peek();
    views.set(id, view);
    returnTo(view);
    let shownPlaces: readonly TypingPlace[] = [];
    const stop = effect(() => {
      const shown = view.page.value;
      const showFrames = async () => {
        const come = await textOf(document, shown);
        const places = come ? await typingPlaces(view, come) : [];
        if (view.page.peek() !== shown) return;
        const wordsOf = (one: TypingPlace) => (one.isEmptyCell ? text().emptyCell : copiedText(come!, one));
        const focused = shownPlaces.find((one) => frames.get(one) === window.document.activeElement);
        layer.replaceChildren(
          ...places.map((one) => frameOf(view, one, ownCell(one, places), wordsOf(one))),
        );
        shownPlaces = places;
        const same = focused && paragraphBeside(places, focused, 0);
        if (same) frames.get(same)!.focus({ preventScroll: true });
      };
      showFrames().catch(notifyFailure);
    });
    const leave = () => {
      if (views.get(id) === view) views.delete(id);
      if (current.peek()?.view === view) void endEditing();
    };
    return [stop, stopPresses, leave];
  },
});

/** Answers how to end it. */
export function startEditing(document: OpenDocument, ended: () => void) {
  if (unwritten.has(document)) current.value = unwritten.get(document);
  unwritten.delete(document);
  const stopTool = startPageTool({
    layer: layerFor(document),
    // Forms are filled in as ever: going to a field ends the typing in a paragraph.
    answers: ['fields', 'tool'],
    press(point, event) {
      void endEditing();
      // Where nobody could read anything, there is no paragraph.
      if (checkWordAt(document, point)) event.preventDefault();
    },
    ended,
  });
  const left = ({ target }: Event) => {
    const isIn = (places: string) => target instanceof Element && target.closest(places);
    // Why the text could not be written comes with a button that leads back to it.
    if (isIn(`${ownPlaces}, dialog, .strip-line.danger`)) return;
    // A press on a page brings the focus there, and may be opening a paragraph.
    if (isIn('.viewer')) void takeOver();
    else void endEditing();
  };
  // Also from the fields beside the page, which take over what they hold when they are left.
  const pressed = (event: KeyboardEvent) => {
    const editor = current.peek();
    if (!editor) return leadOn(event);
    if ((event.target as Element).closest('.tool-panel button')) editor.useShortcut(event);
    if (editor.isFrozen && event.key.length === 1 && !event.ctrlKey && !event.altKey) {
      event.preventDefault();
      return event.stopPropagation();
    }
    const isHere = editor.isFrozen || (event.target as Element).closest(`${ownPlaces}, .viewer`);
    if (event.key === 'Escape' && isHere && refused.get(editor) === editor.content) {
      event.preventDefault();
      event.stopPropagation();
      return giveUpEditing();
    }
    if (event.key !== 'Enter' || !event.ctrlKey) return;
    event.preventDefault();
    editor.view.viewer.focus();
    void endEditing();
  };
  const stops = [
    listen(window, 'focusin', left),
    listen(window, 'keydown', pressed, { capture: true }),
  ];
  return () => {
    for (const stop of stops) stop();
    void endEditing();
    stopTool();
  };
}
