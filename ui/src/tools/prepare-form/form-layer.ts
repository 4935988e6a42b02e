import { effect, signal, untracked } from '@preact/signals';
import type { PageLayer, PageView } from '../../viewer/layers';
import type { PlacedField } from '../../forms/fields';
import { putAt } from '../../viewer/places';
import { newElement } from '../../widgets/element';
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
      return [...showFields(tool, view), tool.selection.showFrames(view), showDrawn(tool, view)];
    },
  };
}

interface ShownField {
  frame: HTMLElement;
  placed?: PlacedField;
}

function showFields(tool: FormTool, { viewer, page, element }: PageView) {
  const fields = signal<ReadonlyMap<string, ShownField>>(new Map());
  const stopPlaces = effect(() => {
    const known = fields.peek();
    const shown = new Map<string, ShownField>();
    let next = element.firstChild;
    let isOther = false;
    for (const placed of tool.all.value) {
      if (placed.page.id !== page.value.id) continue;
      const { key } = placed;
      // The same one stays, and with it the focus.
      const one = known.get(key) ?? { frame: untracked(() => newFrame(tool, viewer, key)) };
      if (one.placed !== placed) show(one.frame, placed);
      // While some are dragged, they are all the same fields.
      isOther ||= one.placed?.field !== placed.field;
      one.placed = placed;
      shown.set(key, one);
      if (next === one.frame) next = next.nextSibling;
      else element.insertBefore(one.frame, next);
    }
    for (const [key, { frame }] of known) if (!shown.has(key)) frame.remove();
    if (isOther || shown.size !== known.size) fields.value = shown;
  });
  const stopMarks = effect(() => {
    const selected = tool.selection.keys.value;
    const isOrdering = tool.ordering.isActive.value;
    for (const [key, { frame, placed }] of fields.value) {
      frame.classList.toggle('selected', selected.has(key));
      frame.ariaPressed = String(selected.has(key));
      frame.classList.toggle('ordered', isOrdering);
      const number = isOrdering ? tool.ordering.numberOf(placed!) : undefined;
      frame.dataset.number = String(number ?? '');
      frame.ariaLabel = number ? `${number}. ${frame.title}` : frame.title;
    }
  });
  return [stopPlaces, stopMarks];
}

function show(frame: HTMLElement, { rect, field }: PlacedField) {
  const isTick = field.kind === 'checkbox' || field.kind === 'radioButton';
  putAt(frame, rect);
  frame.title = nameOf(field);
  frame.dataset.name = isTick ? '' : field.fieldName;
}

function newFrame(tool: FormTool, viewer: PageView['viewer'], key: string) {
  const frame = newElement('div', { className: 'prepared-field' });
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

function showDrawn(tool: FormTool, { page, element }: PageView) {
  const frame = newElement('div', { className: 'drawn-field' });
  return effect(() => {
    const drawn = tool.drawn.value;
    if (drawn?.page.id !== page.value.id) return frame.remove();
    putAt(frame, drawn.rect);
    element.append(frame);
  });
}
