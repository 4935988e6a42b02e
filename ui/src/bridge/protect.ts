import { command, documentCommand, readingCommand } from './command';

export interface Permissions {
  print: boolean;
  copy: boolean;
  modify: boolean;
  annotate: boolean;
  fillForms: boolean;
  assemble: boolean;
}

export const protectDocument = readingCommand<
  null,
  { userPassword: string | null; ownerPassword: string | null; permissions: Permissions; outputPath: string }
>('protect_document');

export const unlockDocument = command<null, { inputPath: string; password: string; outputPath: string }>(
  'unlock_document',
);

/** Fails as `unlockDocument` would, and writes nothing. */
export const checkUnlocking = command<null, { path: string; password: string }>('check_unlocking');

/** What the owner of the document allows here. */
export const documentPermissions = documentCommand<Permissions & { all: boolean }>('document_permissions');
