import { command } from './command';

export const takeLaunchFiles = command<string[]>('take_launch_files');

export const pdfDefaultStatus = command<{ isDefault: boolean }>('pdf_default_status');

export const setDefaultPdfHandler = command<unknown>('set_default_pdf_handler');
