import type { Shortcut } from '../actions/action';
import { activeDocument } from '../documents/documents';
import { whyNotChanged } from '../signatures/signed';
import type { Preferences, SideTab } from '../tools/tool';
import { currentViewer } from '../viewer/viewer-view';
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

export const pageActions = [textComment];

export const shortcuts: Shortcut[] = [
  textComment,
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
