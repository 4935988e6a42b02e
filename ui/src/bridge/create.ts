import { command } from './command';

// The commands that make documents answer the path of a temporary file.

/** In points. */
export const createBlankPdf = command<[width: number, height: number], string>(
  'create_blank_pdf',
  'widthPts',
  'heightPts',
);

export const createPdfFromPicture = command<[path: string], string>(
  'create_pdf_from_image',
  'path',
);

/** A small copy of what is on the clipboard, as a data address; null if there is no picture. */
export const clipboardPicture = command<[], string | null>('clipboard_image_preview');

export const createPdfFromClipboard = command<[], string>('clipboard_image_to_pdf');

/** Answers a picture's file, which is temporary as well; null when the user gave up. */
export const captureScreenshot = command<[mode: 'selection' | 'window'], string | null>(
  'capture_screenshot',
  'mode',
);

/** Null when it was cancelled. */
export const captureWebPage = command<[url: string], string | null>('capture_web_page', 'url');

export const cancelWebCapture = command<[], null>('cancel_web_capture');

/** Only files that these commands have made. */
export const discardTemporaryFile = command<[path: string], null>('discard_temp_pdf', 'path');
