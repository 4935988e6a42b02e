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
export const startLookingForScanners = command<[onChange: (found: Scanner[]) => void], null>(
  'scanner_start_browser',
  'onChange',
);

/** Lets go of all scanners as well. */
export const stopLookingForScanners = command<[], null>('scanner_stop_browser');

export const openScanner = command<[deviceId: string], ScannerAbilities>(
  'scanner_open',
  'deviceId',
);

export const selectScannerUnit = command<[deviceId: string, unit: ScannerUnit], ScannerAbilities>(
  'scanner_select_unit',
  'deviceId',
  'unit',
);

/** Answers a picture's file for each page; they stay until the program ends. */
export const scanPages = command<
  [deviceId: string, spec: ScanSettings, onPage: (count: number) => void],
  string[]
>('scanner_scan', 'deviceId', 'spec', 'onPage');

/** The scan then answers the pages that were complete. */
export const cancelScan = command<[deviceId: string], null>('scanner_cancel', 'deviceId');

export const closeScanner = command<[deviceId: string], null>('scanner_close', 'deviceId');

export const createPdfFromScan = command<[paths: string[]], string>(
  'create_pdf_from_scan',
  'paths',
);
