import type { Rect } from './boxes';
import { asShown, documentCommand, invoke, readingCommand } from './command';
import type { ContentChanged } from './documents';

/** An area that is to be blacked out and has not been yet. */
export interface RedactMark extends RedactArea {
  id: string;
  /** Others were made by another program: they are applied, but cannot be changed. */
  owned: boolean;
}

export interface RedactArea {
  page: number;
  /** In fractions of the visible page as displayed. */
  rect: Rect;
}

// Each answers all marks of the document as they are afterwards.

export const listRedactMarks = documentCommand<RedactMark[]>('list_redact_marks');

export const addRedactMarks = documentCommand<RedactMark[], { marks: RedactArea[] }>('add_redact_marks');

export const deleteRedactMark = documentCommand<RedactMark[], { markId: string }>('delete_redact_mark');

/** Those of all pages that this program has made. */
export const clearRedactMarks = documentCommand<RedactMark[]>('clear_redact_marks');

interface BlackedOut extends ContentChanged {
  /** The title and the like, where they still hold some of the words. */
  properties: string[];
}

/** Blacks out what is marked in the document. */
export const applyRedactions = (documentId: string) =>
  invoke<BlackedOut>('apply_redactions', { documentId, redactions: [] });

/** What crosses the edges of marks, so that they cannot be applied. */
export interface RedactionObstacle extends RedactArea {
  /** A signature field cannot be deleted for this. */
  canGo: boolean;
}

export const redactionObstacles = documentCommand<RedactionObstacle[]>('redaction_obstacles');

/** All that can go. */
export const deleteRedactionObstacles = documentCommand<ContentChanged>('delete_redaction_obstacles');

/** Where a picture under a mark is the reason that nothing can be blacked out. */
export const pagesRefusingRedaction = documentCommand<number[]>('pages_refusing_redaction');

/** The names of attached files in which nobody can look for words, or not everywhere. */
export const unsearchedAttachments = documentCommand<string[]>('unsearched_attachments');

export type HiddenCategory =
  | 'metadata'
  | 'fileAttachments'
  | 'bookmarks'
  | 'searchIndex'
  | 'comments'
  | 'formFields'
  | 'hiddenText'
  | 'hiddenLayers'
  | 'deletedOrCroppedContent'
  | 'linksActionsJavaScript'
  | 'overlappingObjects'
  | 'earlierVersions'
  | 'descriptions';

/** What a document carries besides that which its pages show; hidden text can have several. */
export interface HiddenFinding {
  category: HiddenCategory;
  /** 0 where nothing was found. */
  count: number;
  /** In English, for the user. */
  detail: string;
  removable: boolean;
  checked: boolean;
}

/** Every category is in the answer; earlier versions only where there are some. */
export const findHiddenData = readingCommand<HiddenFinding[]>('find_hidden_data');

export const removeHidden = documentCommand<ContentChanged, { categories: readonly HiddenCategory[] }>(
  'remove_hidden',
);

/** What blacking out the word at this point would cover; null where there is none. */
export const redactWordAt = documentCommand<Rect | null, { page: number; x: number; y: number }>(
  'redact_word_at',
);

export const patterns = [
  'phoneNumbers',
  'creditCards',
  'socialSecurityNumbers',
  'emailAddresses',
  'dates',
  'jmbg',
] as const;
export type Pattern = (typeof patterns)[number];

export interface RedactSearchSpec {
  query: { kind: 'phrases'; value: string[] } | { kind: 'pattern'; value: Pattern };
  /** Both for phrases only. */
  wholeWord: boolean;
  caseSensitive: boolean;
}

/** One rectangle of a found place; those of a place follow each other. */
export interface RedactSearchHit extends RedactArea {
  snippet: string;
  matched: string;
  id: string;
  segment: number;
  segmentCount: number;
}

export interface RedactSearchResult {
  hits: RedactSearchHit[];
  pages: ('searchable' | 'imageOnly' | 'invisibleOcrOnly' | 'empty')[];
  /** Numbers of the searchable pages that have pictures as well. */
  withPictures: number[];
  /** Those of the words that stand nowhere. */
  missing: string[];
}

/** It finds the words of drawings as well. */
export const redactSearch = (documentId: string, spec: RedactSearchSpec) =>
  asShown(documentId, (annotatedId) =>
    invoke<RedactSearchResult>('redact_search', { documentId, spec, annotatedId }),
  );
