import { effect, signal } from '@preact/signals';
import { isMereDrawing } from '../../bridge/comments';
import { whoHasNotSigned } from '../../signatures/signed-comments';
import { keepSelectable } from '../../text/text-dragging';
import { type PageLayer, type PageView, svgElement } from '../../viewer/layers';
import { type Rect, elementAt, putAt } from '../../viewer/places';
import { newElement } from '../../widgets/element';
import { showTool } from '../../workspace/use-tool';
import { type CommentMark, type CommentMarks, commentMarksOf } from './comment-marks';
import { commentsOf } from './comments';
import './comments.css';
import type { NewComment } from './unsaved';

function linesWithin(whole: Rect, lines: readonly Rect[]) {
  const width = whole.width || 1;
  const height = whole.height || 1;
  return lines.map((line) => {
    const part = newElement('span');
    putAt(part, {
      x: (line.x - whole.x) / width,
      y: (line.y - whole.y) / height,
      width: line.width / width,
      height: line.height / height,
    });
    return part;
  });
}

/** In whatever size and place the whole is, with a line that can be taken hold of beside it too. */
function strokesWithin(whole: Rect, strokes: CommentMark['strokes']) {
  const svg = svgElement('svg', { viewBox: '0 0 1 1', preserveAspectRatio: 'none' });
  const within = (value: number, i: number) =>
    i % 2 === 0 ? (value - whole.x) / (whole.width || 1) : (value - whole.y) / (whole.height || 1);
  const d = strokes.map((points) => `M${points.map(within).join(' ')}`).join('');
  svg.append(svgElement('path', { d }));
  return svg;
}

/** One thing, however many lines of text it covers. */
function newMark(view: PageView, marks: CommentMarks, mark: CommentMark) {
  const { key, rect, lines, strokes } = mark;
  const { id, kind, contents, quads, isSolid } = mark.thread.root;
  const selection = marks.selection.peek();
  const element = newElement('div', { className: 'comment-mark' });
  element.dataset.kind = isSolid ? 'solid' : kind;
  element.dataset.comment = id;
  const { thread } = mark;
  element.title = contents && [contents, whoHasNotSigned(view.document, thread, thread.root)].join('\n').trim();
  element.append(...(strokes.length > 0 ? [strokesWithin(rect, strokes)] : linesWithin(rect, lines)));
  if (quads.length > 0) keepSelectable(element, view, selection, key);
  selection.attach(view.viewer, element, key);
  if (isMereDrawing(mark.thread)) return element;
  element.addEventListener('click', () => showTool('comments'));
  element.addEventListener('keydown', (event) => {
    if (event.key === 'Enter' || event.key === ' ') showTool('comments');
  });
  return element;
}

/** What the picture of the page does not show yet. */
function newDraft({ kind, seen }: Pick<NewComment, 'kind' | 'seen'>) {
  return seen.map((rect) => {
    const part = elementAt(rect, 'comment-draft');
    part.dataset.kind = kind;
    return part;
  });
}

/** What the page shows of comments answers to a click with their thread. */
export const commentLayer: PageLayer = {
  kind: 'annotations',
  show(view) {
    const { document, page, element, drawn } = view;
    const comments = commentsOf(document);
    const marks = commentMarksOf(document);
    const ground = newElement('div', { className: 'page-ground' });
    const drafts = newElement('div', { className: 'page-ground' });
    element.append(drafts, ground);
    // A mark without its place would cover the page: new ones are placed whichever effect runs first.
    const shown = signal<ReadonlyMap<CommentMark, HTMLElement>>(new Map());
    const placed = new WeakMap<HTMLElement, Rect>();

    const stopMarks = effect(() => {
      const here = marks.all.value.filter((mark) => mark.page.id === page.value.id);
      void marks.selection.value;
      const { comment: focused, pressed } = (window.document.activeElement as HTMLElement).dataset;
      const hadFocus = ground.contains(window.document.activeElement);
      const made = new Map(here.map((mark) => [mark, newMark(view, marks, mark)]));
      ground.replaceChildren(...made.values());
      shown.value = made;
      if (!hadFocus) return;
      const same = [...made.values()].find(({ dataset }) => dataset.comment === focused);
      if (same && pressed !== undefined) same.dataset.pressed = pressed;
      (same ?? view.viewer).focus();
    });
    const stopPlaces = effect(() => {
      const moved = marks.moved.value;
      const keys = marks.selection.value.keys.value;
      const { chosen } = marks;
      for (const [mark, one] of shown.value) {
        const { key, rect, movedLook } = mark;
        const isAhead = movedLook === page.value.look && movedLook !== drawn.value;
        one.classList.toggle('selected', keys.has(key));
        one.classList.toggle('chosen', keys.has(key) || key === chosen);
        one.classList.toggle('ahead', moved.has(key) || isAhead);
        const place = moved.get(key) ?? rect;
        // Hundreds stay where they are while one is dragged.
        if (placed.get(one) !== place) putAt(one, place);
        placed.set(one, place);
      }
    });
    const stopDrafts = effect(() => {
      const { draft } = comments;
      const arrived = comments.arrived.value;
      const { id, look } = page.value;
      const isAhead = arrived?.look === look && arrived.page.id === id && drawn.value !== look;
      drafts.replaceChildren(
        ...(draft?.page.id === id ? newDraft(draft) : []),
        ...(isAhead ? newDraft(arrived) : []),
      );
    });
    const stopFrames = effect(() => marks.selection.value.showFrames(view));
    return [stopMarks, stopPlaces, stopDrafts, stopFrames];
  },
};
