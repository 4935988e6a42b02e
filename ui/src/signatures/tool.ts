import type { DocumentLine, SideTab } from '../tools/tool';
import { text } from './texts';

export const line = {
  order: 10,
  load: async () => (await import('./signature-line')).SignatureLine,
  isOverPages: true,
} satisfies DocumentLine;

export const tab = {
  name: 'signatures',
  title: () => text().signatures,
  icon: 'signature',
  order: 70,
  loadPanel: async () => (await import('./signatures-panel')).SignaturesPanel,
} satisfies SideTab;

export const layers = [() => import('./signature-boxes').then((module) => module.signatureBoxes)];
