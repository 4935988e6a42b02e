import type { Shortcut } from '../actions/action';
import { activeDocument } from '../documents/documents';
import { selectedText } from '../text/text-selection';
import type { PageAction } from '../tools/tool';
import { currentViewer } from '../viewer/viewer-view';
import { openToolPanel } from '../workspace/places';
import { useDrawingTool } from './draw-tool';
import { allKinds, kinds } from './looks';
import { text } from './texts';

export const layers = [
  () => import('./drawing-layer').then((module) => module.drawingLayer),
  () => import('./drawing-layer').then((module) => module.typingLayer),
];

const highlight = {
  name: 'highlight',
  label: () => text().highlight,
  keys: ['H'],
  isEnabled: () => selectedText.value !== undefined,
  run: () => useDrawingTool('highlight', 'letter'),
} satisfies PageAction;

export const pageActions = [highlight];

/** Letters count only beside the buttons that show them: whoever types must not begin to draw. */
const isBesideTools = () =>
  openToolPanel.value === 'comments' &&
  currentViewer.value !== undefined &&
  activeDocument.value !== undefined;

export const shortcuts: Shortcut[] = [
  highlight,
  ...allKinds.flatMap((kind) => {
    const { key } = kinds[kind];
    const run = () => useDrawingTool(kind, 'letter');
    return key ? { keys: [key], isEnabled: isBesideTools, run } : [];
  }),
];
