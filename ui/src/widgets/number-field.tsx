import { useSignal } from '@preact/signals';
import { language, texts } from '../language/language';
import { Field } from './field';

const text = texts({
  range: (min: number, max: number) => [`From ${min} to ${max}`, `Od ${min} do ${max}`],
});

/** Without marks between thousands, which nobody types. */
const inLanguage = (value: number) => String(value).replace('.', language.value === 'sr' ? ',' : '.');

/**
 * A number that counts while it is typed. The arrow keys change it by a step. One that is out of
 * range stays in a dialog, which does not carry on with it; elsewhere the last good one comes back.
 */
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

  /** None when it is no number, or out of range. */
  function numberIn(input: string) {
    const number = Number(input.replace(',', '.'));
    return input.trim() !== '' && number >= min && number <= max ? number : undefined;
  }

  function type(input: string) {
    typed.value = input;
    const number = numberIn(input);
    if (number !== undefined) onChange(Number(number.toFixed(digits)));
  }

  const isWrong = typed.value !== undefined && numberIn(typed.value) === undefined;

  function leave(input: HTMLElement) {
    if (!isWrong || !input.closest('dialog')) typed.value = undefined;
  }

  function stepBy(event: KeyboardEvent) {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key];
    if (!direction) return;
    event.preventDefault();
    typed.value = undefined;
    onChange(Math.min(Math.max(shown + direction * step, min), max));
  }

  return (
    <Field label={label} problem={isWrong ? text().range(min, max) : undefined}>
      <input
        type="text"
        role="spinbutton"
        inputMode="decimal"
        autocomplete="off"
        aria-valuemin={min}
        aria-valuemax={max}
        aria-valuenow={shown}
        aria-invalid={isWrong}
        value={typed.value ?? inLanguage(shown)}
        data-testid={testId}
        onInput={(event) => type(event.currentTarget.value)}
        onBlur={(event) => leave(event.currentTarget)}
        onKeyDown={stepBy}
      />
    </Field>
  );
}
