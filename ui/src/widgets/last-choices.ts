import { signal } from '@preact/signals';

/** What was chosen last is there again the next time, also after the program has ended. */
export function lastChoices<Choices extends object>(key: string, first: () => Choices) {
  const choices = signal<Choices>({ ...first(), ...JSON.parse(localStorage.getItem(key) ?? '{}') });
  return {
    choices,
    change(changed: Partial<Choices>) {
      choices.value = { ...choices.value, ...changed };
      localStorage.setItem(key, JSON.stringify(choices.value));
    },
  };
}
