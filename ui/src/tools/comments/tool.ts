import type { Shortcut } from '../../actions/action';
import { activeDocument } from '../../documents/documents';
import { selectedDrawings } from '../../drawings/drawing-selection';
import { whyNotCommented } from '../../signatures/checking';
import { currentViewer } from '../../viewer/viewer-view';
import { openToolPanel } from '../../workspace/places';
import { showTool } from '../../workspace/use-tool';
import type { PageAction, PanelTool, Preferences } from '../tool';
import { commentMarksOf } from './comment-marks';
import { commentsOf } from './comments';
import { startNote } from './note-tool';
import { textComment } from './text-comment';
import { text } from './texts';

export default {
  name: 'comments',
  title: () => text().title,
  icon: 'comment',
  place: 'comment',
  order: 10,
  loadPanel: async () => (await import('./comments-panel')).CommentsPanel,
} satisfies PanelTool;

export const layers = [() => import('./comment-layer').then((module) => module.commentLayer)];

const marks = () => activeDocument.value && commentMarksOf(activeDocument.value);

/** The highlight that is selected alone, before it is part of the document. */
function drawnHighlight() {
  const document = activeDocument.value;
  if (!document || whyNotCommented(document)) return undefined;
  const [first, ...others] = selectedDrawings(document);
  if (first?.kind !== 'highlight' || others.length > 0) return undefined;
  return commentsOf(document).threads.value?.find(({ root }) => root.drawing === first.id)?.root;
}

const editComment = {
  name: 'edit-comment',
  label: () =>
    drawnHighlight() || marks()?.isWordless(marks()!.editable!) ? text().comment : text().edit,
  keys: ['F2'],
  isEnabled: () => marks()?.editable !== undefined || drawnHighlight() !== undefined,
  run() {
    const item = drawnHighlight();
    if (!item) return marks()?.edit(marks()!.editable!);
    showTool('comments');
    return commentsOf(activeDocument.peek()!).begin({ kind: 'edit', item });
  },
} satisfies PageAction;

export const pageActions = [textComment, editComment];

export const shortcuts: Shortcut[] = [
  ...pageActions,
  {
    keys: ['N'],
    // Whoever types beside a field must not begin anything with it.
    isEnabled: () =>
      openToolPanel.value === 'comments' &&
      currentViewer.value !== undefined &&
      !whyNotCommented(activeDocument.value!),
    run: () => startNote('letter'),
  },
];

export const preferences = {
  order: 50,
  load: async () => (await import('./author')).AuthorField,
} satisfies Preferences;
