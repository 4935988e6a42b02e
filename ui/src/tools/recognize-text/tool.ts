import type { Shortcut } from '../../actions/action';
import { whyNotChanged } from '../../signatures/signed';
import type { DocumentLine, PageAction, PanelTool } from '../tool';
import { wordAtHand } from './recognized-word';
import { text } from './texts';

export default {
  name: 'recognize-text',
  title: () => text().title,
  icon: 'M3 6.5V3h3.5M13.5 3H17v3.5M17 13.5V17h-3.5M6.5 17H3v-3.5M6.5 7.5h7M6.5 10h7M6.5 12.5h4',
  place: 'convert',
  order: 10,
  whyOff: whyNotChanged,
  loadPanel: async () => (await import('./recognize-panel')).RecognizePanel,
} satisfies PanelTool;

export const line = {
  order: 50,
  load: async () => (await import('./recognition-line')).RecognitionLine,
} satisfies DocumentLine;

export const layers = [() => import('./word-correction').then((module) => module.correctionLayer)];

const correct = {
  name: 'correct-word',
  label: () => text().correct(wordAtHand.value!.text),
  keys: ['F2'],
  isEnabled: () => wordAtHand.value !== undefined && !whyNotChanged(wordAtHand.value.document),
  run: async () => (await import('./word-correction')).correctWord(wordAtHand.peek()!),
} satisfies PageAction;

export const pageActions = [correct];
export const shortcuts: Shortcut[] = [correct];
