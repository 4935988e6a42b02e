import type { ComponentChildren } from 'preact';
import type { Size } from '../../bridge/boxes';
import { addCombineSource } from '../../bridge/combine';

/** A file that a command has made, and what the document is to be called. */
export interface NewFile {
  path: string;
  name: string;
  /** Proposed when it is saved. */
  folder?: string;
}

/** One of the things a document can be made from, with what the dialog shows for it. */
export interface Source {
  content: ComponentChildren;
  /** What the button says that carries it out. */
  confirm?: string;
  canConfirm?: boolean;
  /** Whether `create` heeds its signal. */
  canCancel?: boolean;
  /** Answers nothing when there is no document yet. */
  create: (cancelled: AbortSignal) => Promise<NewFile | undefined>;
}

export interface ShownPicture {
  path: string;
  /** Under which the engine shows it. */
  id: string;
  size: Size;
}

/** The engine has it from now on. */
export async function showPicture(path: string): Promise<ShownPicture> {
  const { sourceId: id, pageSizes } = await addCombineSource({ path });
  return { path, id, size: pageSizes[0]! };
}
