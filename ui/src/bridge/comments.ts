import type { Rect } from './boxes';
import { documentCommand } from './command';
import type { Changed } from './documents';

export interface CommentItem {
  /** Made from its place where the file gives it none of its own: then it changes with that. */
  id: string;
  page: number;
  /** Names it to `mutate_comments`, until the annotations of the page change. */
  annotIndex: number;
  kind: 'note' | 'highlight' | 'markup';
  /** Both in fractions of the media box, as displayed. */
  rect: Rect;
  quads: Rect[];
  contents: string;
  author: string | null;
  /** Such as 2024-03-01T14:05:09+01:00. */
  created: string | null;
  modified: string | null;
  /** Of one that the window keeps among the document's drawings: its `id` there. */
  drawing?: number;
  /** It fills its place, as pictures and text boxes do. Only the window's own list tells. */
  isSolid?: boolean;
  /**
   * Of a line, a pen or an ellipse, or the corners of a turned picture, each as x y x y ..., in the same
   * fractions; known where `isSolid` is.
   */
  strokes?: readonly (readonly number[])[];
}

export interface CommentThread {
  root: CommentItem;
  replies: CommentItem[];
  /** Some reviewer has marked it as done. */
  resolved: boolean;
}

interface CommentSummary {
  /** From the first page to the last. */
  threads: CommentThread[];
}

type OnComment<Kind extends string, More = object> = {
  kind: Kind;
  page: number;
  annotIndex: number;
} & More;

export type CommentMutation =
  | { kind: 'addNote'; page: number; x: number; y: number; text: string; author: string }
  | { kind: 'addHighlight'; page: number; quads: readonly Rect[]; text: string; author: string }
  | OnComment<'reply', { text: string; author: string }>
  | OnComment<'edit', { text: string }>
  | OnComment<'setStatus', { resolved: boolean; author: string }>
  | OnComment<'delete'>
  | OnComment<'move', { x: number; y: number }>;

/** It says nothing and nobody has answered it. `list_comments` does not tell of such ones. */
export const isWordless = ({ root, replies }: CommentThread) =>
  root.kind !== 'note' && root.contents.trim() === '' && replies.length === 0;

/** Highlighting is a way to comment, also without words; a rectangle or a line alone is none. */
export const isMereDrawing = (thread: CommentThread) =>
  thread.root.kind === 'markup' && isWordless(thread);

export const mutateComments = documentCommand<
  Changed & { affectedPages: number[]; summary: CommentSummary },
  { op: CommentMutation }
>('mutate_comments');

/** The comments, and the drawings without words, which are none. */
export const listMarkup = documentCommand<CommentSummary>('list_markup');

/** The same as somebody has signed it; `signedLength` is told of each signature. */
export const listSignedMarkup = documentCommand<CommentSummary, { signedLength: number }>(
  'list_signed_markup',
);
