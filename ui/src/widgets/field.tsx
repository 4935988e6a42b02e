import type { Signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';

// For fields that show a signal and set it: `<TextField label="Name" {...bindText(name)} />`.

export const bindText = (signal: Signal<string>) => ({
  value: signal.value,
  onInput: (value: string) => void (signal.value = value),
});

export const bindChoice = <Value,>(signal: Signal<Value>) => ({
  value: signal.value,
  onChange: (value: Value) => void (signal.value = value),
});

export const bindTick = (signal: Signal<boolean>) => ({
  checked: signal.value,
  onChange: (checked: boolean) => void (signal.value = checked),
});

export function Field({ label, hint, problem, children }: {
  label: string;
  hint?: string;
  /** What is wrong with what stands there; takes the place of the hint. */
  problem?: string;
  children: ComponentChildren;
}) {
  return (
    <label class="field">
      <span class="field-label">{label}</span>
      {children}
      {problem ? (
        <span class="field-hint is-problem">{problem}</span>
      ) : (
        hint && <span class="field-hint">{hint}</span>
      )}
    </label>
  );
}

interface TextFieldProps {
  label: string;
  hint?: string;
  problem?: string;
  value: string;
  type?: 'text' | 'password';
  placeholder?: string;
  autoFocus?: boolean;
  testId?: string;
  onInput: (value: string) => void;
  /** What is typed is meant as it stands: the focus goes, or Enter was pressed. */
  onLeave?: () => void;
}

export function TextField(props: TextFieldProps) {
  const { label, hint, problem, type, onInput, onLeave, autoFocus, testId, ...input } = props;
  return (
    <Field label={label} hint={hint} problem={problem}>
      <input
        {...input}
        aria-invalid={problem !== undefined}
        type={type as 'text'}
        // A dialog focuses its first element with this attribute when it opens.
        autofocus={autoFocus}
        autocomplete="off"
        spellcheck={false}
        data-testid={testId}
        onInput={(event) => onInput(event.currentTarget.value)}
        onBlur={onLeave}
        onKeyDown={(event) => event.key === 'Enter' && onLeave?.()}
      />
    </Field>
  );
}

interface Choice<Value extends string> {
  value: Value;
  label: string;
  hint?: string;
}

export function ChoiceField<Value extends string>({ label, choices, value, testId, onChange }: {
  label: string;
  choices: Choice<Value>[];
  value: Value;
  testId?: string;
  onChange: (value: Value) => void;
}) {
  return (
    <Field label={label}>
      <select
        value={value}
        data-testid={testId}
        onChange={(event) => onChange(event.currentTarget.value as Value)}
      >
        {choices.map((choice) => (
          <option key={choice.value} value={choice.value}>
            {choice.label}
          </option>
        ))}
      </select>
    </Field>
  );
}

/** A few choices that are all in sight, each with a line that explains it. */
export function RadioField<Value extends string>({ label, choices, value, onChange }: {
  label: string;
  choices: Choice<Value>[];
  value: Value;
  onChange: (value: Value) => void;
}) {
  return (
    <div class="field radios" role="radiogroup" aria-label={label}>
      <span class="field-label">{label}</span>
      {choices.map((choice) => (
        <label key={choice.value} class="radio">
          <input
            type="radio"
            name={label}
            value={choice.value}
            checked={choice.value === value}
            onChange={() => onChange(choice.value)}
          />
          <span>
            {choice.label}
            {choice.hint && <span class="field-hint">{choice.hint}</span>}
          </span>
        </label>
      ))}
    </div>
  );
}

export function CheckField({ label, checked, disabled, onChange }: {
  label: string;
  checked: boolean;
  disabled?: boolean;
  /** The tick goes back when this has ended and `checked` is still what it was. */
  onChange: (checked: boolean) => unknown;
}) {
  const last = useRef(checked);
  last.current = checked;
  return (
    <label class="check">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={async ({ currentTarget: input }) => {
          await onChange(input.checked);
          input.checked = last.current;
        }}
      />
      {label}
    </label>
  );
}
