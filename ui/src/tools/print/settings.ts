import type { PrintSettings } from '../../bridge/printing';
import { lastChoices } from '../../widgets/last-choices';

interface Choices extends Omit<PrintSettings, 'paperMode' | 'paperPreset'> {
  /** "document", the name of a paper, or "custom". */
  paper: string;
  isReversed: boolean;
}

/** Copies and pages are for one job; the rest is as it was when something was last printed. */
export const { choices: lastPrinted, change: keepPrinted } = lastChoices<Choices>('print', () => ({
  printerName: '',
  copies: 1,
  collate: true,
  colorMode: 'color',
  duplexMode: 'simplex',
  qualityDpi: 300,
  paper: 'document',
  customPaperWidth: 210,
  customPaperHeight: 297,
  customPaperUnit: 'mm',
  isReversed: false,
}));
