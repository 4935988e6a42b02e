import { effect, untracked } from '@preact/signals';
import { type PageLayer, type PageView, putAt } from '../../viewer/layers';
import type { PlacedField } from '../../forms/fields';
import { attempt } from '../../widgets/notices';
import type { FormTool } from './form-tool';
import { nameOf } from './kinds';
import './prepare-form.css';

/** The fields of a page as things that can be taken hold of. */
export function formLayer(tool: FormTool): PageLayer {
  return {
    kind: 'tool',
    show(view) {
      if (view.document !== tool.document) return undefined;
      const stopFields = showFields(tool, view);
      const stopFrames = tool.selection.showFrames(view);
      const stopDrawn = showDrawn(tool, view);
      return () => {
        stopFields();
        stopFrames();
        stopDrawn();
      };
    },
  };
}

function showFields(tool: FormTool, { viewer, page, element }: PageView) {
  let frames = new Map<string, HTMLElement>();
  return effect(() => {
    const selected = tool.selection.keys.value;
    const shown = new Map<string, HTMLElement>();
    let next = element.firstChild;
    for (const placed of tool.all.value) {
      if (placed.page.id !== page.value.id) continue;
      const { key, field } = placed;
      // The same one stays, and with it the focus.
      const frame = frames.get(key) ?? untracked(() => newFrame(tool, viewer, key));
      putAt(frame, placed.rect);
      frame.ariaLabel = frame.title = nameOf(field);
      frame.dataset.name = field.kind === 'checkbox' || field.kind === 'radioButton' ? '' : field.fieldName;
      frame.classList.toggle('selected', selected.has(key));
      showNumber(tool, frame, placed);
      shown.set(key, frame);
      if (next === frame) next = next.nextSibling;
      else element.insertBefore(frame, next);
    }
    for (const [key, frame] of frames) if (!shown.has(key)) frame.remove();
    frames = shown;
  });
}

function newFrame(tool: FormTool, viewer: PageView['viewer'], key: string) {
  const frame = window.document.createElement('div');
  frame.className = 'prepared-field';
  frame.role = 'button';
  frame.dataset.testid = 'prepared-field';
  const press = (event: Event) => {
    const placed = tool.edits.fields.find(key);
    if (!tool.ordering.isActive.peek() || !placed) return;
    event.preventDefault();
    // Nothing is selected meanwhile.
    event.stopImmediatePropagation();
    void attempt(tool, () => tool.ordering.press(placed));
  };
  frame.addEventListener('pointerdown', (event) => event.button === 0 && press(event));
  frame.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') press(event);
  });
  tool.selection.attach(viewer, frame, key);
  return frame;
}

function showNumber(tool: FormTool, frame: HTMLElement, placed: PlacedField) {
  frame.classList.toggle('ordered', tool.ordering.isActive.value);
  const number = tool.ordering.numberOf(placed);
  if (number === undefined) delete frame.dataset.number;
  else frame.dataset.number = String(number);
  if (number !== undefined) frame.ariaLabel = `${number}. ${frame.title}`;
}

function showDrawn(tool: FormTool, { page, element }: PageView) {
  const frame = window.document.createElement('div');
  frame.className = 'drawn-field';
  return effect(() => {
    const drawn = tool.drawn.value;
    if (drawn?.page.id !== page.value.id) return frame.remove();
    putAt(frame, drawn.rect);
    element.append(frame);
  });
}
