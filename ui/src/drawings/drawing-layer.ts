import { computed, effect, untracked } from '@preact/signals';
import { keepSelectable } from '../text/text-dragging';
import type { PageLayer, PageView } from '../viewer/layers';
import { loadStampFont } from '../fonts/stamp-font';
import { newElement } from '../widgets/element';
import { notifyFailure } from '../widgets/notices';
import { DrawingElement } from './drawing-element';
import { drawingSelection, pasteCommand } from './drawing-selection';
import { shownOn } from './drafts';
import { showTextBox } from './text-box';
import { finishTyping, typing } from './typing';
import './drawings.css';

/** The text on the page that is being typed. Stays the same while its look changes. */
const typedOn = ({ document, page }: PageView) =>
  computed(() => {
    const drawing = typing.value?.document === document ? typing.value.drawing : undefined;
    return drawing?.page === page.value.id ? drawing.id : undefined;
  });

/** Takes part in everything, as the tool for further texts stays in use. */
export const typingLayer: PageLayer = {
  kind: 'tool',
  show(view) {
    const typed = typedOn(view);
    const endTyping = () => void (typed.peek() !== undefined && finishTyping());
    const stop = effect(() => (typed.value === undefined ? undefined : untracked(() => showTextBox(view))));
    return [endTyping, stop];
  },
};

/** What was drawn on the pages, and the frames of what is selected of it. */
export const drawingLayer: PageLayer = {
  kind: 'annotations',
  show(view) {
    loadStampFont().catch(notifyFailure);
    const { document, page, viewer } = view;
    const ground = newElement('div', { className: 'drawings' });
    view.element.append(ground);
    let elements = new Map<number, DrawingElement>();

    const typedHere = typedOn(view);
    const stopDrawings = effect(() => {
      const typed = typedHere.value;
      const shown = shownOn(document, page.value).filter(({ id }) => id !== typed);
      const now = new Map<number, DrawingElement>();
      let next = ground.firstChild;
      for (const drawing of shown) {
        const known = elements.get(drawing.id);
        const one = known ?? new DrawingElement(drawing);
        if (!known) {
          if (drawing.kind === 'highlight' && drawing.points)
            keepSelectable(one.element, view, drawingSelection, drawing.id);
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
    const stopMarks = effect(() => {
      const selected = drawingSelection.keys.value;
      for (const [id, { element }] of elements) element.classList.toggle('selected', selected.has(id));
    });
    return [stopDrawings, stopMarks, drawingSelection.showFrames(view)];
  },
  commands: pasteCommand,
};
