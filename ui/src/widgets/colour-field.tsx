import { useSignal } from '@preact/signals';
import { useRef } from 'preact/hooks';
import type { Color } from '../bridge/drawings';
import type { RgbaColor } from '../bridge/text';
import { Field } from './field';

export const hex = ({ r, g, b }: Color) =>
  `#${[r, g, b].map((part) => part.toString(16).padStart(2, '0')).join('')}`;

function fromHex(colour: string): RgbaColor {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(colour.slice(at, at + 2), 16));
  return { r: r!, g: g!, b: b!, a: 255 };
}

interface ColourProps {
  label: string;
  value: Color;
  testId?: string;
  /** While colours are still being tried. */
  onInput?: (colour: RgbaColor) => void;
  onChange?: (colour: RgbaColor) => void;
}

export function ColourField({ label, ...colour }: ColourProps) {
  return (
    <Field label={label}>
      <ColourInput label={label} {...colour} />
    </Field>
  );
}

/** For places where the label is in sight already. */
export function ColourInput({ label, value, testId, onInput, onChange }: ColourProps) {
  const input = useRef<HTMLInputElement>(null);
  const hasFocus = useSignal(false);
  return (
    <>
      {/* The Tab key passes over the web view's colour fields: this leads into them. */}
      <span class="way-in" tabIndex={hasFocus.value ? -1 : 0} onFocus={() => input.current!.focus()} />
      <input
        ref={input}
        type="color"
        aria-label={label}
        value={hex(value)}
        data-testid={testId}
        onFocus={() => (hasFocus.value = true)}
        onBlur={() => (hasFocus.value = false)}
        onInput={(event) => onInput?.(fromHex(event.currentTarget.value))}
        onChange={(event) => onChange?.(fromHex(event.currentTarget.value))}
      />
    </>
  );
}
