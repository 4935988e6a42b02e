import { command } from './command';

export type ImageFormat = 'png' | 'jpg' | 'tiff';

export const exportText = command<[documentId: string, outputPath: string], null>(
  'export_document_text',
  'documentId',
  'outputPath',
);

export const exportImages = command<
  [
    documentId: string,
    indices: number[],
    format: ImageFormat,
    dpi: number,
    outputDir: string,
    baseName: string,
  ],
  string[]
>('export_pages_to_image', 'documentId', 'indices', 'format', 'dpi', 'outputDir', 'baseName');
