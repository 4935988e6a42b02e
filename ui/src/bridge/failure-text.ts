import type { FailureCode } from '../../native-names';
import { language } from '../language/language';

/**
 * Messages of the commands, each with its Serbian form; "{}" stands for a value. The commands keep their
 * words, which are at times those of a developer: people then read others in English, too.
 */
export type FailureTexts = Record<string, string | readonly [english: string, serbian: string]>;

/** Every file in `failures` has those of one domain. */
const modules = import.meta.glob<FailureTexts>('./failures/*.ts', {
  eager: true,
  import: 'default',
});

/** Where two fit, the one that says more of the message comes first. */
export const knownFailures = Object.values(modules)
  .flatMap((texts) => Object.entries(texts))
  .sort(([a], [b]) => b.length - a.length);

// What the page refuses by itself, as the commands would.
export const signedDocument =
  'This document is digitally signed. Editing it would invalidate the existing signature, so changes are blocked. Save an unsigned copy first to edit it.';
export const forbiddenByOwner =
  'The owner of this PDF does not allow this. Unlock it with the owner password first.';

/** Whether a command has failed for one of these reasons. */
export const isFailure = (failure: unknown, ...codes: FailureCode[]) =>
  codes.some((code) => code === (failure as { code?: string } | undefined)?.code);

/** What stands in the way, in the user's language. */
export function failureText(failure: unknown): string {
  return inWords(failure instanceof Error ? failure.message : String(failure));
}

function inWords(text: string): string {
  for (const [message, words] of knownFailures) {
    const values = matchTemplate(text, message);
    if (!values) continue;
    const [english, serbian] = typeof words === 'string' ? [message, words] : words;
    return (language.value === 'sr' ? serbian : english).replaceAll('{}', () => inWords(values.shift() ?? ''));
  }
  return text;
}

/** The values that stand in the places of "{}", or nothing if the text is another. */
export function matchTemplate(text: string, template: string): string[] | undefined {
  const parts = template.split('{}');
  if (!text.startsWith(parts[0]!)) return undefined;
  let at = parts[0]!.length;
  const values: string[] = [];
  for (const [index, part] of parts.entries()) {
    if (index === 0) continue;
    const isLast = index === parts.length - 1;
    const next = isLast ? text.length - part.length : text.indexOf(part, at);
    if (next < at || !text.startsWith(part, next)) return undefined;
    values.push(text.slice(at, next));
    at = next + part.length;
  }
  return at === text.length ? values : undefined;
}
