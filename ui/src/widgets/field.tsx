import type { Signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';

/** For fields that show a signal and set it: `<TextField label="Name" {...bind(name)} />`. */
export const bind = <Value,>(signal: Signal<Value>) => ({
  value: signal.value,
  onChange: (value: Value) => void (signal.value = value),
});

/** The same for one of several choices that are kept together. */
export const bindOne = <Choices, Name extends keyof Choices>(
  choices: Choices,
  change: (changed: Partial<Choices>) => void,
  name: Name,
) => ({
  value: choices[name],
  onChange: (value: Choices[Name]) => change({ [name]: value } as unknown as Partial<Choices>),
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
  /** For every letter. */
  onChange: (value: string) => void;
  /** What is typed is meant as it stands: the focus goes, or Enter was pressed. */
  onLeave?: () => void;
}

export function TextField(props: TextFieldProps) {
  const { label, hint, problem, type, onChange, onLeave, autoFocus, testId, ...input } = props;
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
        onInput={(event) => onChange(event.currentTarget.value)}
        onBlur={onLeave}
        onKeyDown={(event) => event.key === 'Enter' && onLeave?.()}
      />
    </Field>
  );
}

/** For a password that is kept no longer than its dialog. */
export function PasswordField({ password, ...field }: Omit<TextFieldProps, 'type' | 'value' | 'onChange'> & {
  password: Signal<string>;
}) {
  return <TextField {...field} {...bind(password)} type="password" />;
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

export function CheckField({ label, value, disabled, onChange }: {
  label: string;
  value: boolean;
  disabled?: boolean;
  /** The tick goes back when this has ended and `value` is still what it was. */
  onChange: (value: boolean) => unknown;
}) {
  const last = useRef(value);
  last.current = value;
  return (
    <label class="check">
      <input
        type="checkbox"
        checked={value}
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
