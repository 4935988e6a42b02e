import type { Rect, Size } from './boxes';
import type { OpenedDocument } from './documents';
import { command, documentCommand, invoke } from './command';

export interface Printer {
  name: string;
  isOnline: boolean;
  status: 'Disabled' | 'Printing' | 'Ready';
}

export interface PrintSheet {
  key: string;
  /** From 1. */
  sheetNumber: number;
  pageIndex: number;
  pageNumber: number;
  /** In points, as all sizes here. */
  sourceSize: Size;
  paperSize: Size;
  placedRect: Rect;
  sourceScale: number;
}

export interface PrintSettings {
  printerName: string;
  copies: number;
  collate: boolean;
  colorMode: 'color' | 'grayscale';
  duplexMode: 'simplex' | 'longEdge' | 'shortEdge';
  qualityDpi: number;
  paperMode: 'pdf' | 'preset' | 'custom';
  paperPreset: string;
  customPaperWidth: number;
  customPaperHeight: number;
  customPaperUnit: 'mm' | 'in';
}

export const listPrinters = command<Printer[]>('list_printers');

/** What the printer calls the paper that it takes when nobody says which; "" where it does not tell. */
export const printerPaper = command<string, { printerName: string }>('printer_paper');

export const openPrinterSettings = command<null, { printerName: string }>('open_printer_properties');

/** A second open document, whole and without a password, until it is cleaned up. */
export const preparePrinting = documentCommand<OpenedDocument>('prepare_print_document');

export const endPrinting = documentCommand<null>('cleanup_print_document');

export function printDocument(
  documentId: string,
  chosen: PrintSettings,
  sheets: PrintSheet[],
  title: string,
) {
  // The print service turns wide pages by itself.
  const settings = { ...chosen, orientation: 'auto' };
  const request = { documentId, annotations: [], settings, sheets, title };
  return invoke<null>('print_document', { request });
}

/** The PDF that another program has printed for this one; null when there is none left. */
export const takePrintCapture = command<string | null>('take_launch_print_capture');

export const validateCapturedPdf = command<null, { path: string }>('validate_captured_pdf');

export const finalizePrintCapture = command<null, { temp: string; target: string }>('finalize_print_capture');

export const discardPrintCapture = command<null, { temp: string }>('discard_print_capture');
