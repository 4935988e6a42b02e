import type { Rect } from './boxes';
import { documentCommand, invoke } from './command';
import type { Changed } from './documents';

export type FieldKind =
  | 'text'
  | 'checkbox'
  | 'radioButton'
  | 'comboBox'
  | 'listBox'
  | 'pushButton'
  | 'signature'
  | 'unknown';

export interface FieldOption {
  label: string;
  /** The value that is stored when it is chosen. */
  export: string;
}

/** Parts from 0 to 1: red, green and blue. */
export type FieldColour = readonly [red: number, green: number, blue: number];

/** How a list box shows its options. Lengths are in points. */
export interface ListRows {
  /** The option at the top. */
  first: number;
  height: number;
  /** Of the first row, below the upper edge. */
  top: number;
  /** Of the text, clockwise as displayed. */
  quarterTurns: number;
}

/** One place where a field stands on a page; a field can have several, such as a group of radio buttons. */
export interface FormField {
  page: number;
  /** Names it for all commands, until something is deleted or put in another order on its page. */
  annotIndex: number;
  /** With those of its parents, such as "buyer.address". */
  fieldName: string;
  kind: FieldKind;
  /** In fractions of the media box as displayed. */
  rect: Rect;
  value: string | null;
  defaultValue: string | null;
  /** Of check boxes and radio buttons. */
  checked: boolean | null;
  /** The value that the field has while this button is on. */
  onState: string | null;
  /** Of combo and list boxes: which of the options. */
  selected: number[] | null;
  options: FieldOption[] | null;
  rows: ListRows | null;
  tooltip: string | null;
  maxLen: number | null;
  /** 0 fits the text to the field. */
  fontSizePt: number | null;
  /** 0 left, 1 centred, 2 right. */
  alignment: number;
  required: boolean;
  readOnly: boolean;
  multiline: boolean;
  password: boolean;
  /** Each letter has a cell of its own; there are `maxLen` of them. */
  comb: boolean;
  editableCombo: boolean;
  multiSelect: boolean;
  resetButton: boolean;
  caption: string | null;
  textColor: FieldColour | null;
  borderColor: FieldColour | null;
  fillColor: FieldColour | null;
  calculated: boolean;
}

export interface FormListing {
  fields: FormField[];
  /** Nothing in it can be filled or changed. */
  isXfa: boolean;
  hasScripts: boolean;
  /** Those who have signed allow to fill in what is not read-only. */
  isLeftOpen: boolean;
}

/** Names a field for all commands. */
type FieldPlace = Pick<FormField, 'page' | 'annotIndex'>;

export const listFormFields = documentCommand<FormListing>('list_form_fields');

/** With the pages that may look otherwise now. */
export type FormChanged = Changed & { affectedPages: number[] };

/** How a field would look with a value that it doesn't hold yet. Lengths are in points, and of words only. */
export interface TypedField {
  /** In base64. */
  picture: string;
  /** What it shows of the page as displayed. */
  place: Rect;
  /** Of the text, clockwise as displayed. */
  quarterTurns: number;
  border: number;
  /** Where the first line begins, and how far below the upper edge it stands. */
  left: number;
  baseline: number;
  width: number;
  size: number;
  /** In sizes of the letters. */
  lineHeight: number;
  /** There are more lines than were typed. */
  isBroken: boolean;
  isBold: boolean;
  isItalic: boolean;
  typeface: 'sans' | 'serif' | 'mono';
}

/** `scale` counts the picture's pixels for a point. */
export const typedField = documentCommand<TypedField, FieldPlace & { patch: FieldPatch; scale: number }>(
  'typed_field',
);

export type FieldPatch =
  | { kind: 'text'; value: string }
  | { kind: 'checked'; checked: boolean }
  /** `first` is the one that a list box has at its top. */
  | { kind: 'selection'; indices: readonly number[]; first?: number };

interface FieldMessage {
  fieldName: string;
  message: string;
}

export interface FormEdit extends FormChanged {
  summary: FormListing;
  /** The field does not take the value, and nothing has changed. */
  validationError: FieldMessage | null;
  /** Names of fields whose calculation has failed: they show their former values. */
  notCalculated: string[];
  /** What cannot be seen of values that were drawn anew. */
  shortcomings: FieldMessage[];
}

/** Stores a value and calculates what follows from it. */
export const commitField = (documentId: string, change: FieldPlace & { patch: FieldPatch }) =>
  invoke<FormEdit>('commit_and_recompute', { documentId, ...change, mustSuitFormat: true });

/** Once they run, all fields are calculated. */
export const setFormScriptsEnabled = documentCommand<FormEdit, { enabled: boolean }>(
  'set_form_scripts_enabled',
);

/** All of them, or those that a button of the form is for. */
export const resetFormFields = documentCommand<FormChanged, Partial<FieldPlace>>('reset_form_fields');

export interface NewFieldOptions {
  /** Radio buttons with the same one belong together; a new name begins a group. */
  radioGroup?: string;
  /** Of check boxes and radio buttons: see `onState`. */
  export?: string;
}

export const createFormField = documentCommand<
  FormChanged,
  { page: number; rect: Rect; kind: FieldKind; opts: NewFieldOptions }
>('create_form_field');

export type FieldFlag = 'required' | 'readOnly' | 'multiline' | 'password' | 'comb' | 'editableCombo' | 'multiSelect';
export type FieldWords = 'name' | 'tooltip' | 'caption' | 'export' | 'defaultValue';
type FieldNumber = 'maxLen' | 'fontSizePt' | 'alignment';
export type ColouredPart = 'textColor' | 'borderColor' | 'fillColor';

/** What is left out stays as it is. Empty texts and lists, and a `maxLen` of 0, remove what was there. */
export type FieldProperties = Partial<
  Record<FieldFlag | 'checkedByDefault', boolean> &
    Record<FieldWords, string> &
    Record<FieldNumber, number> &
    Record<ColouredPart, readonly number[]> & { options: readonly FieldOption[] }
>;

export const updateFormField = documentCommand<FormChanged, FieldPlace & { props: FieldProperties }>(
  'update_form_field',
);

/** All of them or none. */
export const batchMoveFormFields = documentCommand<FormChanged, { moves: (FieldPlace & { rect: Rect })[] }>(
  'batch_move_form_fields',
);

/** `widgetOrder` names every field of the page once, by its `annotIndex`. */
export type TabOrder = { mode: 'rows' | 'columns' } | { mode: 'manual'; widgetOrder: number[] };

export const setFormTabOrder = documentCommand<FormChanged, { page: number; mode: TabOrder }>(
  'set_form_tab_order',
);

export const deleteFormField = documentCommand<FormChanged, FieldPlace>('delete_form_field');

/** The copy is the last of its page, and lies a little aside. */
export const duplicateFormField = documentCommand<FormChanged, FieldPlace>('duplicate_form_field');
