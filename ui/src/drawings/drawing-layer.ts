import { computed, effect, untracked } from '@preact/signals';
import { dragText } from '../text/text-dragging';
import type { PageLayer, PageView } from '../viewer/layers';
import { loadStampFont } from '../fonts/stamp-font';
import { notifyFailure } from '../widgets/notices';
import { DrawingElement } from './drawing-element';
import { drawingSelection, pasteCommand } from './drawing-selection';
import { shownOn } from './drafts';
import { showTextBox } from './text-box';
import { finishTyping, typing } from './typing';
import './drawings.css';

/** Highlighted words are selected like others; a click takes the highlighting itself. */
function selectWords({ viewer, document }: PageView, id: number, event: PointerEvent) {
  if (event.button !== 0 || event.shiftKey || drawingSelection.keys.peek().has(id)) return;
  event.stopImmediatePropagation();
  event.preventDefault();
  viewer.focus();
  dragText(viewer, document, event)
    .then((isSelected) => isSelected || drawingSelection.select([id]))
    .catch(notifyFailure);
}

/** What was drawn on the pages, and the frames of what is selected of it. */
export const drawingLayer: PageLayer = {
  kind: 'annotations',
  show(view) {
    loadStampFont().catch(notifyFailure);
    const { document, page, viewer } = view;
    const ground = window.document.createElement('div');
    ground.className = 'drawings';
    view.element.append(ground);
    let elements = new Map<number, DrawingElement>();

    // Stays the same while its look changes.
    const typedHere = computed(() => {
      const drawing = typing.value?.document === document ? typing.value.drawing : undefined;
      return drawing?.page === page.value.id ? drawing.id : undefined;
    });

    const stopDrawings = effect(() => {
      const typed = typedHere.value;
      const shown = shownOn(document, page.value).filter(({ id }) => id !== typed);
      const now = new Map<number, DrawingElement>();
      let next = ground.firstChild;
      for (const drawing of shown) {
        const known = elements.get(drawing.id);
        const one = known ?? new DrawingElement(drawing);
        if (!known) {
          if (drawing.lines) one.element.addEventListener('pointerdown', (event) => selectWords(view, drawing.id, event));
          untracked(() => drawingSelection.attach(viewer, one.element, drawing.id));
        }
        one.show(drawing, page.peek());
        now.set(drawing.id, one);
        if (next === one.element) next = next.nextSibling;
        else ground.insertBefore(one.element, next);
      }
      for (const [id, { element }] of elements) if (!now.has(id)) element.remove();
      elements = now;
    });
    const stopTyping = effect(() =>
      typedHere.value === undefined ? undefined : untracked(() => showTextBox(view)),
    );
    const stopMarks = effect(() => {
      const selected = drawingSelection.keys.value;
      for (const [id, { element }] of elements) element.classList.toggle('selected', selected.has(id));
    });
    const endTyping = () => void (typedHere.peek() !== undefined && finishTyping());
    return [endTyping, stopDrawings, stopTyping, stopMarks, drawingSelection.showFrames(view)];
  },
  commands: pasteCommand,
};
