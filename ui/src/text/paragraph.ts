import type { TextBlock } from '../bridge/text';
import type { SlantedBand } from './slanted-band';
import type { TextLine } from './text-line';

/** From one character up to another, which does not belong to it. */
export interface Stretch {
  start: number;
  end: number;
}

export interface Paragraph extends Stretch {
  block: TextBlock;
  lines: TextLine[];
  /** Where it runs neither level nor upright. */
  band?: SlantedBand;
}
