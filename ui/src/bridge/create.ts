import { command } from './command';

// The commands that make documents answer the path of a temporary file.

/** In points. */
export const createBlankPdf = command<string, { widthPts: number; heightPts: number }>('create_blank_pdf');

export const createPdfFromPicture = command<string, { path: string }>('create_pdf_from_image');

/** A small copy of what is on the clipboard, as a data address; null if there is no picture. */
export const clipboardPicture = command<string | null>('clipboard_image_preview');

export const createPdfFromClipboard = command<string>('clipboard_image_to_pdf');

/** Answers a picture's file, which is temporary as well; null when the user gave up. */
export const captureScreenshot = command<string | null, { mode: 'selection' | 'window' }>(
  'capture_screenshot',
);

/** Null when it was cancelled. */
export const captureWebPage = command<string | null, { url: string }>('capture_web_page');

export const cancelWebCapture = command<null>('cancel_web_capture');

/** Only files that these commands have made. */
export const discardTemporaryFile = command<null, { path: string }>('discard_temp_pdf');
