import type { FieldKind, FieldProperties, FormField } from '../../bridge/forms';
import type { IconName } from '../../widgets/icon';
import { text } from './texts';

export type NewKind = Exclude<FieldKind, 'unknown'>;

interface KindFacts {
  icon: IconName;
  /** Of a field that is not drawn but put on the page, in points. */
  usual: { width: number; height: number };
  /** What can be set up, beside what all have. */
  has: readonly (keyof FieldProperties)[];
}

const letters = ['fontSizePt', 'textColor'] as const;
const words = [...letters, 'alignment', 'defaultValue'] as const;
const tick = ['export', 'checkedByDefault', 'textColor'] as const;
const look = ['borderColor', 'fillColor'] as const;

export const kinds: Record<NewKind, KindFacts> = {
  text: {
    icon: 'M2.5 5.5h15v9h-15zM5.5 8v4',
    usual: { width: 160, height: 22 },
    has: ['readOnly', 'multiline', 'password', 'comb', 'maxLen', ...words, ...look],
  },
  checkbox: {
    icon: 'M3.5 3.5h13v13h-13zM6.5 10l2.5 2.5L13.5 7.5',
    usual: { width: 14, height: 14 },
    has: ['readOnly', ...tick, ...look],
  },
  radioButton: {
    icon: 'M10 3a7 7 0 1 0 .01 0zM10 8.3a1.7 1.7 0 1 0 .01 0z',
    usual: { width: 14, height: 14 },
    has: ['readOnly', ...tick, ...look],
  },
  comboBox: {
    icon: 'M2.5 5.5h15v9h-15zM11 9l2 2 2-2',
    usual: { width: 160, height: 22 },
    has: ['readOnly', 'options', 'editableCombo', ...words, ...look],
  },
  listBox: {
    icon: 'M3.5 3h13v14h-13zM6 6.5h8M6 10h8M6 13.5h8',
    usual: { width: 160, height: 72 },
    has: ['readOnly', 'options', 'multiSelect', ...words, ...look],
  },
  pushButton: {
    icon: 'M5.5 5.5h9a3 3 0 0 1 3 3v3a3 3 0 0 1-3 3h-9a3 3 0 0 1-3-3v-3a3 3 0 0 1 3-3zM7 10h6',
    usual: { width: 96, height: 24 },
    has: ['caption', ...letters, ...look],
  },
  signature: { icon: 'signature', usual: { width: 200, height: 60 }, has: [] },
};

export const allKinds = Object.keys(kinds) as NewKind[];

/** For tooltips and screen readers. */
export function nameOf({ kind, fieldName, onState }: FormField) {
  const name = `${text().kinds[kind]} ${fieldName}`;
  return kind === 'radioButton' ? `${name}: ${onState}` : name;
}
