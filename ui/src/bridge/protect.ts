import { command, readingCommand } from './command';

export interface Permissions {
  print: boolean;
  copy: boolean;
  modify: boolean;
  annotate: boolean;
  fillForms: boolean;
  assemble: boolean;
}

export const protectDocument = readingCommand<
  [
    userPassword: string | null,
    ownerPassword: string | null,
    permissions: Permissions,
    outputPath: string,
  ],
  null
>('protect_document', 'userPassword', 'ownerPassword', 'permissions', 'outputPath');

export const unlockDocument = command<
  [inputPath: string, password: string, outputPath: string],
  null
>('unlock_document', 'inputPath', 'password', 'outputPath');

/** Fails as `unlockDocument` would, and writes nothing. */
export const checkUnlocking = command<[path: string, password: string], null>(
  'check_unlocking',
  'path',
  'password',
);

/** What the owner of the document allows here. */
export const documentPermissions = command<[documentId: string], Permissions & { all: boolean }>(
  'document_permissions',
  'documentId',
);
