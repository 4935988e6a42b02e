import { command } from './command';

export interface Scanner {
  id: string;
  /** Maker and model. */
  name: string;
}

/** Where the paper lies. */
export type ScannerUnit = 'flatbed' | 'feeder';

/** Only the selected unit, which comes first, tells more than its name. */
export interface ScannerAbilities {
  units: {
    unit: ScannerUnit;
    resolutions: number[];
    physicalWidthCm: number;
    physicalHeightCm: number;
    supportsDuplex: boolean;
  }[];
  selectedUnit: ScannerUnit;
}

export interface ScanSettings {
  unit: ScannerUnit;
  /** Dots per inch. */
  resolution: number;
  colorMode: 'color' | 'gray';
  /** As much as the scanner takes, if there is none. */
  widthCm?: number;
  heightCm?: number;
  duplex: boolean;
}

/** Looks until it is stopped, and tells all scanners each time one comes or goes. */
export const startLookingForScanners = command<null, { onChange: (found: Scanner[]) => void }>(
  'scanner_start_browser',
);

/** Lets go of all scanners as well. */
export const stopLookingForScanners = command<null>('scanner_stop_browser');

export const openScanner = command<ScannerAbilities, { deviceId: string }>('scanner_open');

export const selectScannerUnit = command<ScannerAbilities, { deviceId: string; unit: ScannerUnit }>(
  'scanner_select_unit',
);

/** Answers a picture's file for each page; they stay until the program ends. */
export const scanPages = command<
  string[],
  { deviceId: string; spec: ScanSettings; onPage: (count: number) => void }
>('scanner_scan');

/** The scan then answers the pages that were complete. */
export const cancelScan = command<null, { deviceId: string }>('scanner_cancel');

export const closeScanner = command<null, { deviceId: string }>('scanner_close');

export const createPdfFromScan = command<string, { paths: string[] }>('create_pdf_from_scan');
