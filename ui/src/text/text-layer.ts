import { effect, signal } from '@preact/signals';
import { activeDocument } from '../documents/documents';
import type { PageLayer, PageView } from '../viewer/layers';
import { activeTool, pointer } from '../viewer/page-tool';
import { putAt } from '../viewer/places';
import { newElement } from '../widgets/element';
import { notifyFailure } from '../widgets/notices';
import { copiedText } from './copied-text';
import { LineMarks } from './line-marks';
import type { PageText } from './page-text';
import { textOf } from './page-texts';
import type { Paragraph } from './paragraph';
import { dragText } from './text-dragging';
import { selectAllText, selectedOn, selectedText } from './text-selection';
import './text.css';

function paragraphElement(text: PageText, paragraph: Paragraph) {
  const element = newElement('p', { dir: paragraph.block.direction });
  if (paragraph.band) paragraph.band.cover(element);
  else putAt(element, paragraph.block.bbox);
  element.append(newElement('span', { textContent: copiedText(text, paragraph) }));
  return element;
}

function press({ viewer, document }: PageView, event: PointerEvent) {
  const isOnText = event.target instanceof HTMLParagraphElement;
  // Beside text, a tool may have another use for it; with the plain pointer it begins there too.
  if (event.button !== 0 || (!isOnText && activeTool.peek() !== pointer)) return;
  event.preventDefault();
  viewer.focus();
  dragText(viewer, document, event).catch(notifyFailure);
}

/** Lies invisibly on the picture of the page, to be selected and read aloud. */
export const textLayer: PageLayer = {
  kind: 'text',
  show(view) {
    const { document, page, element } = view;
    const text = signal<PageText | undefined>(undefined);
    const ground = newElement('div', { className: 'text-ground' });
    ground.addEventListener('pointerdown', (event) => press(view, event));
    const marks = new LineMarks('selected-text');
    element.append(marks.element, ground);

    const stopText = effect(() => {
      const shown = page.value;
      textOf(document, shown).then(
        (come) => page.peek() === shown && (text.value = come),
        // A page that cannot be read has no text here; its picture says what is wrong with it.
        () => page.peek() === shown && (text.value = undefined),
      );
    });
    const stopWords = effect(() => {
      const paragraphs = text.value?.paragraphs ?? [];
      ground.replaceChildren(...paragraphs.map((one) => paragraphElement(text.peek()!, one)));
    });
    const stopMarks = effect(() => {
      const selected = selectedText.value;
      const here = selected?.document === document ? selectedOn(selected, page.value) : [];
      marks.show(text.value?.rects(...here) ?? []);
    });
    return [stopText, stopWords, stopMarks];
  },
  commands: {
    selectAll: () => activeDocument.peek() && selectAllText(activeDocument.peek()!),
  },
};
