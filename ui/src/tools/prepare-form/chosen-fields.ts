import type { FieldProperties, FormField } from '../../bridge/forms';
import type { PlacedField } from '../../forms/fields';
import type { FormTool } from './form-tool';

export interface PropertyProps {
  tool: FormTool;
  /** All that are selected: what is set here is set for each. */
  fields: readonly PlacedField[];
}

/** Stays the same when a field gets another name. */
export const idOf = (fields: readonly PlacedField[]) =>
  fields.map(({ page, field }) => `${page.id} ${field.annotIndex}`).join();

/** Unlike any other text that is typed for the document. */
export const typedName = (fields: readonly PlacedField[], property: keyof FieldProperties) =>
  `${property} of ${idOf(fields)}`;

/** None where they differ: nothing is said of them until it is set for all. */
export function common<Value>(fields: readonly PlacedField[], get: (field: FormField) => Value) {
  const [first, ...others] = fields.map(({ field }) => get(field));
  return others.every((other) => other === first) ? first : undefined;
}
