import { type ReadonlySignal, computed, effect, signal } from '@preact/signals';
import type { OpenDocument } from '../../documents/open-document';
import type { Paragraph } from '../../text/page-text';
import { textOf } from '../../text/page-texts';
import { type PageLayer, type PageView, addPageLayer, putAt } from '../../viewer/layers';
import { startPageTool } from '../../viewer/page-tool';
import { attempt, notifyFailure, refuse } from '../../widgets/notices';
import { correctWordAt } from '../recognize-text/word-correction';
import { EarlyTyping } from './early-typing';
import { ParagraphEditor } from './paragraph-editor';
import { text } from './texts';

const current = signal<ParagraphEditor | undefined>(undefined);
/** The one that people type into. */
export const openEditor: ReadonlySignal<ParagraphEditor | undefined> = computed(() => current.value);

const typedName = 'paragraph';

/** Ends when what was typed before is written: the next paragraph is read from the page after that. */
let writing: Promise<void> = Promise.resolve();
/** Paragraphs are opened one after another, however fast people go from one to the next. */
let opening: Promise<void> = Promise.resolve();

/** Takes the text over and ends the typing; if it cannot be written, that goes on. */
export async function endEditing(): Promise<void> {
  const editor = current.peek();
  if (!editor) return;
  const { typed } = editor.view.document;
  if (typed.of(typedName) !== undefined) return typed.takeOver(typedName);
  current.value = undefined;
  editor.close();
}

export function giveUpEditing() {
  const editor = current.peek();
  editor?.view.document.typed.forget(typedName);
  current.value = undefined;
  editor?.close();
  editor?.view.viewer.focus();
}

/** The document counts as changed from the first letter, and saving takes it over. */
function follow(editor: ParagraphEditor) {
  const { typed } = editor.view.document;
  editor.onChange = () => {
    // Telling it again for every letter would draw half the window anew.
    const isTold = typed.of(typedName) !== undefined;
    if (editor.isChanged === isTold) return;
    if (isTold) typed.forget(typedName);
    else typed.set(typedName, '', () => (writing = apply(editor)));
  };
  editor.element.addEventListener('keydown', (event) => {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    editor.view.viewer.focus();
    void endEditing();
  });
}

async function apply(editor: ParagraphEditor) {
  const { view } = editor;
  const shown = pictureOf(view);
  editor.freeze();
  current.value = undefined;
  await attempt(editor, async () => {
    try {
      await editor.apply();
    } catch (failure) {
      // Nothing that was typed is lost.
      editor.thaw();
      current.value = editor;
      // A new entry, as the former one ends with this attempt.
      view.document.typed.forget(typedName);
      editor.onChange();
      throw failure;
    }
    await newPicture(view, shown);
    editor.close();
  });
}

const pictureOf = ({ element }: PageView) =>
  element.closest('.page')?.querySelector('.page-picture')?.firstElementChild;

/** What was typed stays to be seen until the page is drawn with it. */
async function newPicture(view: PageView, former: unknown) {
  const longest = 3000;
  for (let waited = 0; waited < longest && pictureOf(view) === former; waited += 16)
    await new Promise(requestAnimationFrame);
}

function open(view: PageView, paragraph: Paragraph, at?: { x: number; y: number }) {
  const { typed } = view.document;
  const name = `${typedName} ${paragraph.block.id}, being opened`;
  const early = new EarlyTyping(() =>
    typed.set(name, '', async () => {
      await opened;
      await typed.takeOver(typedName);
    }),
  );
  const opened = opening.then(async () => {
    let editor: ParagraphEditor | undefined;
    try {
      editor = await editorFor(view, paragraph);
    } finally {
      // By now the next one may be waiting for its own letters, or people fill in a form.
      const next = document.activeElement?.closest<HTMLElement>('.early-typing, .form-field > *');
      const letters = early.end();
      editor?.focus(at);
      if (letters) editor?.type(letters);
      if (next?.isConnected) next.focus({ preventScroll: true });
      typed.forget(name);
    }
  });
  opening = typed.arriving = opened.catch(() => undefined);
  return opened;
}

async function editorFor(view: PageView, paragraph: Paragraph) {
  await endEditing();
  await writing;
  // What could not be written is still being typed.
  if (current.peek()) return undefined;
  const pageText = await textOf(view.document, view.page.peek());
  // Its number may be another one after the former edit.
  const same = pageText?.paragraphs.find(({ block }) => block.id === paragraph.block.id);
  const editor = pageText && same && (await ParagraphEditor.open(view, pageText, same));
  if (!editor) return undefined;
  follow(editor);
  current.value = editor;
  return editor;
}

/** Why the words cannot be changed, if so. */
function whyFixed({ block }: Paragraph) {
  return block.editable || block.overImage ? undefined : text().isFixed;
}

/** What people see of a scan is a picture: only what was read there can be changed. */
async function correct(view: PageView, at?: { x: number; y: number }) {
  const point = at && view.viewer.pointAt(at.x, at.y);
  if (point) await correctWordAt(view, point);
}

function frameOf(view: PageView, paragraph: Paragraph, words: string) {
  const reason = whyFixed(paragraph);
  const frame = document.createElement('div');
  frame.className = 'paragraph-frame';
  frame.dataset.testid = 'paragraph';
  frame.role = 'button';
  frame.ariaLabel = words;
  frame.ariaDisabled = String(reason !== undefined);
  if (!reason && !paragraph.block.overImage) frame.tabIndex = 0;
  putAt(frame, paragraph.block.bbox);
  const use = (at?: { x: number; y: number }) =>
    reason
      ? refuse(reason)
      : void (paragraph.block.overImage ? correct(view, at) : open(view, paragraph, at)).catch(notifyFailure);
  frame.addEventListener('pointerdown', (event) => {
    if (event.button !== 0) return;
    event.preventDefault();
    use({ x: event.clientX, y: event.clientY });
  });
  frame.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    use();
  });
  return frame;
}

/** Paragraphs that can be typed into show their frame under the pointer. */
const layerFor = (document: OpenDocument): PageLayer => ({
  kind: 'tool',
  show(view) {
    if (view.document !== document) return undefined;
    const frames = window.document.createElement('div');
    frames.className = 'paragraph-frames';
    view.element.append(frames);
    const stop = effect(() => {
      const shown = view.page.value;
      textOf(document, shown).then((come) => {
        if (view.page.peek() !== shown) return;
        const paragraphs = come?.paragraphs ?? [];
        frames.replaceChildren(...paragraphs.map((one) => frameOf(view, one, come!.copy(one))));
      }, notifyFailure);
    });
    return () => {
      stop();
      if (current.peek()?.view === view) void endEditing();
    };
  },
});

/** Answers how to end it. */
export function startEditing(document: OpenDocument, ended: () => void) {
  const removeLayer = addPageLayer(layerFor(document));
  const stopTool = startPageTool({
    // Forms are filled in as ever: going to a field ends the typing in a paragraph.
    answers: ['fields', 'tool'],
    press: () => void endEditing(),
    ended,
  });
  const left = ({ target }: Event) => {
    const own = '.paragraph-editor, .early-typing, .tool-panel, dialog';
    const isOwn = target instanceof Element && target.closest(own);
    // A press on another paragraph ends this one by itself.
    if (!isOwn && !(target as Element).closest?.('.paragraph-frame')) void endEditing();
  };
  // Also from the fields beside the page, which take over what they hold when they are left.
  const finished = (event: KeyboardEvent) => {
    const editor = current.peek();
    if (!editor || event.key !== 'Enter' || !event.ctrlKey) return;
    event.preventDefault();
    editor.view.viewer.focus();
    void endEditing();
  };
  window.addEventListener('focusin', left);
  window.addEventListener('keydown', finished, true);
  return () => {
    window.removeEventListener('focusin', left);
    window.removeEventListener('keydown', finished, true);
    void endEditing();
    removeLayer();
    stopTool();
  };
}
