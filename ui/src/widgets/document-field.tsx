import type { OpenDocument } from '../documents/open-document';
import { TextField } from './field';

/** A text that belongs to a document: taken over when the field is left, by Enter, and by saving. */
export function DocumentTextField({ document, name, value, onCommit, ...field }: {
  document: OpenDocument;
  /** Unlike that of any other field of the document. */
  name: string;
  label: string;
  hint?: string;
  /** What the document holds. */
  value: string;
  readOnly?: boolean;
  testId?: string;
  onCommit: (text: string) => Promise<unknown>;
}) {
  const { typed } = document;
  return (
    <TextField
      {...field}
      value={typed.of(name) ?? value}
      onChange={(text) => (text === value ? typed.forget(name) : typed.set(name, text, onCommit))}
      onLeave={() => void typed.takeOver(name)}
    />
  );
}
