import { signal } from '@preact/signals';
import type { RgbaColor } from '../../bridge/text';
import { lastChoices } from '../../widgets/last-choices';
import type { PictureFile } from '../../files/picture-file';
import { text } from './texts';

export interface Looks {
  opacity: number;
  /** Counter-clockwise. */
  degrees: number;
  /** 1 is the size that goes by the page's own. */
  scale: number;
}

interface Settings {
  kind: 'text' | 'image';
  text: string;
  color: RgbaColor;
  isTiled: boolean;
  /** Words mostly stand askew, a company's sign upright: each has its own. */
  looks: { text: Looks; image: Looks };
}

export const { choices: settings, change } = lastChoices<Settings>('watermark', () => ({
  kind: 'text',
  text: text().draft,
  color: { r: 128, g: 128, b: 128, a: 255 },
  isTiled: false,
  looks: {
    text: { opacity: 0.3, degrees: 45, scale: 1 },
    image: { opacity: 0.3, degrees: 0, scale: 1 },
  },
}));

export const looks = () => settings.value.looks[settings.value.kind];

export function changeLooks(changed: Partial<Looks>) {
  const { kind, looks: all } = settings.peek();
  change({ looks: { ...all, [kind]: { ...all[kind], ...changed } } });
}

/** Until the program ends. */
export const picture = signal<PictureFile | undefined>(undefined);
