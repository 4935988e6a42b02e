import { lastChoices } from '../widgets/last-choices';
import type { IconName } from '../widgets/icon';
import type { Drawing, DrawingKind } from './drawings';
import { text } from './texts';

export type Look = Pick<Drawing, 'color' | 'opacity' | 'strokeWidth' | 'fontSize'>;

interface KindOfDrawing {
  /** While the tools are in sight. Those that open a window have none. */
  key?: string;
  icon: IconName;
  /** What of its look can be chosen. */
  has: readonly (keyof Look)[];
}

const lined = ['color', 'strokeWidth', 'opacity'] as const;

/** All that can be drawn, in the order of the buttons. */
export const kinds: Record<DrawingKind, KindOfDrawing> = {
  highlight: {
    key: 'H',
    icon: 'M12.5 3.5l4 4-7 7H6.5l-1-1v-3zM5.5 13.5L3.5 16.5h4M3 18.5h14',
    has: ['color', 'opacity'],
  },
  rectangle: { key: 'R', icon: 'M3 4.5h14v11H3z', has: lined },
  ellipse: { key: 'E', icon: 'M10 4.5c4.4 0 7.5 2.5 7.5 5.5s-3.1 5.5-7.5 5.5S2.5 13 2.5 10 5.6 4.5 10 4.5z', has: lined },
  line: { key: 'L', icon: 'M3.5 16.5l13-13', has: lined },
  ink: { key: 'P', icon: 'M2.5 14c3-8 5.5-10.5 7-9.5s-3 8.5-1 9.5 3.5-5.5 5.5-5-.5 4.5 3.5 4.5', has: lined },
  text: { key: 'T', icon: 'text', has: ['color', 'fontSize', 'opacity'] },
  image: { icon: 'picture', has: ['opacity'] },
  signature: { icon: 'signature', has: ['opacity'] },
};

/** For screen readers. */
export const nameOf = ({ kind, text: words = '' }: Pick<Drawing, 'kind' | 'text'>) =>
  kind === 'text' ? text().textOf(words) : text()[kind];

export const allKinds = Object.keys(kinds) as DrawingKind[];

export const colours = {
  yellow: { r: 255, g: 224, b: 92 },
  green: { r: 120, g: 214, b: 130 },
  orange: { r: 240, g: 140, b: 30 },
  red: { r: 214, g: 40, b: 40 },
  blue: { r: 22, g: 66, b: 160 },
  black: { r: 0, g: 0, b: 0 },
};
const { red, blue, yellow } = colours;
const plain = { opacity: 1, strokeWidth: 1 };

const { choices: looks, change } = lastChoices<Record<DrawingKind, Look>>('drawing-looks', () => ({
  highlight: { ...plain, color: yellow },
  rectangle: { ...plain, color: red, strokeWidth: 2 },
  ellipse: { ...plain, color: red, strokeWidth: 2 },
  line: { ...plain, color: red, strokeWidth: 2 },
  ink: { ...plain, color: blue, strokeWidth: 2 },
  text: { ...plain, color: blue, fontSize: 12 },
  image: { ...plain, color: red },
  signature: { ...plain, color: red },
}));

/** What the next drawing of a kind will look like; a signal stands behind it. */
export const lookOf = (kind: DrawingKind) => looks.value[kind];

export function rememberLook(kind: DrawingKind, changed: Partial<Look>) {
  change({ [kind]: { ...looks.peek()[kind], ...changed } });
}
