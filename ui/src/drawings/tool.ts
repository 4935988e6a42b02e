import type { Shortcut } from '../actions/action';
import { activeDocument } from '../documents/documents';
import { selectedText } from '../text/text-selection';
import type { PageAction, PanelTool } from '../tools/tool';
import { currentViewer } from '../viewer/viewer-view';
import { drawInMiddle, useDrawingTool, usedKind } from './draw-tool';
import { allKinds, kinds } from './looks';
import { text } from './texts';

export default {
  name: 'draw',
  title: () => text().title,
  icon: kinds.ink.icon,
  place: 'comment',
  order: 10,
  loadPanel: async () => (await import('./draw-panel')).DrawPanel,
} satisfies PanelTool;

export const layers = [() => import('./drawing-layer').then((module) => module.drawingLayer)];

export const pageActions: PageAction[] = [
  {
    name: 'highlight',
    label: () => text().highlight,
    keys: [kinds.highlight.key],
    isEnabled: () => selectedText.value !== undefined,
    run: () => useDrawingTool('highlight'),
  },
];

export const shortcuts: Shortcut[] = [
  ...allKinds.map((kind) => ({
    keys: [kinds[kind].key],
    isEnabled: () => currentViewer.value !== undefined && activeDocument.value !== undefined,
    run: () => useDrawingTool(kind),
  })),
  {
    keys: ['Enter'],
    // On a button of the panel it presses that.
    isEnabled: () => usedKind() !== undefined && !document.activeElement?.closest('.tool-panel'),
    run: drawInMiddle,
  },
];
