import { command } from './command';

/** The program that turns office files into PDF. */
export type EngineStatus =
  | { state: 'notInstalled' }
  | { state: 'corrupted' }
  | { state: 'updateRequired'; installed: string }
  /** "system" is the system's own, "env" one that a variable names. */
  | { state: 'ready'; version: string };

export const engineStatus = command<EngineStatus>('office_engine_status');

/** What the server of components has; `size` is in bytes. */
export interface EngineOffer {
  version: string;
  size: number;
}

export const engineOffer = command<EngineOffer>('office_engine_manifest');

export type InstallStep =
  /** `total` is 0 while unknown. */
  { stage: 'downloading'; bytes: number; total: number } | { stage: 'verifying' | 'installing' };

export const installEngine = command<EngineStatus, { onProgress: (step: InstallStep) => void }>(
  'office_engine_install',
);

export const cancelInstall = command<boolean>('office_engine_cancel_install');

export const removeEngine = command<null>('office_engine_remove');

export type ConversionStep =
  { stage: 'queued'; jobId: number } | { stage: 'converting' | 'finishing' };

/** Answers the path of a temporary PDF file. */
export const convertOffice = command<string, { path: string; onProgress: (step: ConversionStep) => void }>(
  'convert_office_to_pdf',
);

export const cancelConversion = command<boolean, { jobId: number }>('office_convert_cancel');
