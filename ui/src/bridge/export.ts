import { readingCommand } from './command';

export type ImageFormat = 'png' | 'jpg' | 'tiff';

export const exportText = readingCommand<[outputPath: string], null>('export_document_text', 'outputPath');

/** With `byPage` the files have the numbers of their pages, or else those of their places in the list. */
export const exportImages = readingCommand<
  [
    indices: number[],
    format: ImageFormat,
    dpi: number,
    outputDir: string,
    baseName: string,
    byPage: boolean,
  ],
  string[]
>('export_pages_to_image', 'indices', 'format', 'dpi', 'outputDir', 'baseName', 'byPage');
