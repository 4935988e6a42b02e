import { readingCommand } from './command';

export type ImageFormat = 'png' | 'jpg' | 'tiff';

export const exportText = readingCommand<null, { outputPath: string }>('export_document_text');

/** With `byPage` the files have the numbers of their pages, or else those of their places in the list. */
export const exportImages = readingCommand<
  string[],
  {
    indices: number[];
    format: ImageFormat;
    dpi: number;
    outputDir: string;
    baseName: string;
    byPage: boolean;
  }
>('export_pages_to_image');
