import { type Progress, asShown, invoke } from './command';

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
}

export function compressDocument(
  request: CompressRequest,
  onProgress: (progress: Progress) => void,
): Promise<CompressResult> {
  const compress = (documentId?: string) =>
    invoke<CompressResult>('compress_document', { request: { ...request, documentId }, onProgress });
  return request.documentId ? asShown(request.documentId, compress) : compress();
}
