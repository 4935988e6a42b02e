import { signal } from '@preact/signals';
import type { RgbaColor } from '../../bridge/text';
import { lastChoices } from '../../stamps/last-choices';
import type { PictureFile } from '../../stamps/picture-file';
import { text } from './texts';

export interface Settings {
  kind: 'text' | 'image';
  text: string;
  color: RgbaColor;
  opacity: number;
  /** Counter-clockwise. */
  degrees: number;
  /** 1 is the size that goes by the page's own. */
  scale: number;
  isTiled: boolean;
}

export const { choices: settings, change } = lastChoices<Settings>('watermark', () => ({
  kind: 'text',
  text: text().draft,
  color: { r: 128, g: 128, b: 128, a: 255 },
  opacity: 0.3,
  degrees: 45,
  scale: 1,
  isTiled: false,
}));

/** Until the program ends. */
export const picture = signal<PictureFile | undefined>(undefined);
