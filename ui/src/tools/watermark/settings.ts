import { signal } from '@preact/signals';
import type { RgbaColor } from '../../bridge/text';
import type { OpenDocument } from '../../documents/open-document';
import { lastChoices } from '../../widgets/last-choices';
import type { PictureFile } from '../../files/picture-file';

interface Looks {
  opacity: number;
  /** Counter-clockwise. */
  degrees: number;
  /** 1 is the size that goes by the page's own. Unless one is chosen, it is what fits on the page. */
  chosenScale?: number;
}

interface Settings {
  kind: 'text' | 'image';
  color: RgbaColor;
  isTiled: boolean;
  /** Words mostly stand askew, a company's sign upright: each has its own. */
  looks: { text: Looks; image: Looks };
}

export const { choices: settings, change } = lastChoices<Settings>('watermark', () => ({
  kind: 'text',
  color: { r: 128, g: 128, b: 128, a: 255 },
  isTiled: false,
  looks: {
    text: { opacity: 0.3, degrees: 45 },
    image: { opacity: 0.3, degrees: 0 },
  },
}));

export const looks = () => settings.value.looks[settings.value.kind];

export function changeLooks(changed: Partial<Looks>) {
  const { kind, looks: all } = settings.peek();
  change({ looks: { ...all, [kind]: { ...all[kind], ...changed } } });
}

export const words = signal('');
export const picture = signal<PictureFile | undefined>(undefined);
let meant: OpenDocument | undefined;

/** What was chosen for another document is nothing for this one. */
export function beginFor(document: OpenDocument) {
  if (document === meant) return;
  meant = document;
  words.value = '';
  picture.value = undefined;
}

/** It is on the pages, or given up: the panel opens empty the next time. */
export function finish() {
  meant = undefined;
}
