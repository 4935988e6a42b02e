import { type Progress, command } from './command';

export interface CompressRequest {
  inputPath?: string;
  documentId?: string;
  password?: string;
  outputPath: string;
  level: 'light' | 'medium' | 'strong';
}

export interface CompressResult {
  originalSize: number;
  compressedSize: number;
  imagesRecompressed: number;
  fontsReduced: number;
}

export const compressDocument = command<
  [request: CompressRequest, onProgress: (progress: Progress) => void],
  CompressResult
>('compress_document', 'request', 'onProgress');
