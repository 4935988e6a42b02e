import type { Shortcut } from '../actions/action';
import { activeDocument } from '../documents/documents';
import { whyNotChanged } from '../signatures/signed';
import type { PageAction, Preferences, SideTab } from '../tools/tool';
import { currentViewer } from '../viewer/viewer-view';
import { marksOf } from './comment-marks';
import { isPlacingNote, placeInMiddle, startNote } from './note-tool';
import { textComment } from './text-comment';
import { text } from './texts';

export const tab = {
  name: 'comments',
  title: () => text().title,
  icon: 'comment',
  order: 30,
  width: 300,
  loadPanel: async () => (await import('./comments-panel')).CommentsPanel,
} satisfies SideTab;

export const layers = [() => import('./comment-layer').then((module) => module.commentLayer)];

const marks = () => activeDocument.value && marksOf(activeDocument.value);

const editComment = {
  name: 'edit-comment',
  label: () => (marks()?.isWordless(marks()!.editable!) ? text().comment : text().edit),
  keys: ['F2'],
  isEnabled: () => marks()?.editable !== undefined,
  run: () => marks()?.edit(marks()!.editable!),
} satisfies PageAction;

export const pageActions = [textComment, editComment];

export const shortcuts: Shortcut[] = [
  ...pageActions,
  {
    keys: ['N'],
    isEnabled: () =>
      currentViewer.value !== undefined &&
      activeDocument.value !== undefined &&
      !whyNotChanged(activeDocument.value),
    run: startNote,
  },
  { keys: ['Enter'], isEnabled: isPlacingNote, run: placeInMiddle },
];

export const preferences = {
  order: 50,
  load: async () => (await import('./author')).AuthorField,
} satisfies Preferences;
