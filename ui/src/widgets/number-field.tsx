import { useSignal } from '@preact/signals';
import { Field } from './field';

/** A number that counts while it is typed. The arrow keys change it by a step. */
export function NumberField({ label, value, min, max, step = 1, digits = 0, testId, onChange }: {
  label: string;
  value: number;
  min: number;
  max: number;
  step?: number;
  /** Behind the point. */
  digits?: number;
  testId?: string;
  onChange: (value: number) => void;
}) {
  const typed = useSignal<string | undefined>(undefined);
  const shown = Number(value.toFixed(digits));

  function type(text: string) {
    typed.value = text;
    const number = Number(text.replace(',', '.'));
    const isSound = text.trim() !== '' && number >= min && number <= max;
    if (isSound) onChange(Number(number.toFixed(digits)));
  }

  function stepBy(event: KeyboardEvent) {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    typed.value = undefined;
    onChange(Math.min(Math.max(shown + direction * step, min), max));
  }

  return (
    <Field label={label}>
      <input
        type="text"
        role="spinbutton"
        inputMode="decimal"
        autocomplete="off"
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={shown}
        value={typed.value ?? String(shown)}
        data-testid={testId}
        onInput={(event) => type(event.currentTarget.value)}
        onBlur={() => (typed.value = undefined)}
        onKeyDown={stepBy}
      />
    </Field>
  );
}
