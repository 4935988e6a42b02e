import { readingCommand } from './command';

export type ImageFormat = 'png' | 'jpg' | 'tiff';

export const exportText = readingCommand<[outputPath: string], null>('export_document_text', 'outputPath');

export const exportImages = readingCommand<
  [indices: number[], format: ImageFormat, dpi: number, outputDir: string, baseName: string],
  string[]
>('export_pages_to_image', 'indices', 'format', 'dpi', 'outputDir', 'baseName');
