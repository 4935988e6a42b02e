import { readFileSync, readdirSync } from 'node:fs';
import { expect, it } from 'vitest';

localStorage.setItem('language', 'sr');
const { failureText, matchTemplate, knownFailures } = await import('./failure-text');
const { setLanguage } = await import('../language/language');
const { default: systemTexts } = await import('./failures/system');

const project = new URL('../../../', import.meta.url);

/** Where texts are that never reach the page: the window shows them itself, or nobody reads them. */
const ownTexts = /app\/(open_program|run_app|page_bridge|invoke_key)\.cpp$/;

function nativeFiles(folder: string) {
  const names = readdirSync(new URL(folder, project), { recursive: true }) as string[];
  return names
    .filter((name) => /\.(cpp|h)$/.test(name) && !ownTexts.test(`${folder}${name}`))
    .map((name) => readFileSync(new URL(folder + name, project), 'utf8'));
}

const literal = String.raw`"((?:[^"\\\n]|\\.)*)"`;
/** A text put together from literals with values between them, and perhaps one at the end. */
const sum = new RegExp(
  String.raw`${literal}((?:\)? \+\s+[^";]+? \+\s+${literal})*)(\)? \+\s)?`,
  'g',
);

/** The sentences in native code, with "{}" for values: what is written like one is for the user. */
function sentencesIn(code: string) {
  const joined = code.replace(/^\s*\/\/.*$/gm, '').replace(/"\s*\n\s*"/g, '');
  return [...joined.matchAll(sum)]
    .map(([, first, others, , valueAtEnd]) => {
      const rest = [...others!.matchAll(new RegExp(literal, 'g'))].map(([, part]) => `{}${part}`);
      return first + rest.join('') + (valueAtEnd ? '{}' : '');
    })
    .filter((text) => /^(\\")?[A-Z][\w’'/]*(\\")? .*(\.|: (\{\})?)$/.test(text))
    .map((text) => text.replace(/: $/, ': {}').replaceAll('\\"', '"'));
}

const sentences = new Set(
  ['src/', 'libs/base/', 'libs/pdfobj/'].flatMap(nativeFiles).flatMap(sentencesIn),
);

it('has every text of the native code in Serbian', () => {
  expect(sentences.size).toBeGreaterThan(50);
  const missing = [...sentences].filter((text) => failureText(text) === text);
  expect(missing, 'add them to a file in ui/src/bridge/failures').toEqual([]);
});

it('carries the values of a message over', () => {
  expect(failureText('Could not write split PDF: Permission denied')).toBe(
    'Deo dokumenta nije mogao da se sačuva: nemate dozvolu',
  );
  expect(failureText('Something new.')).toBe('Something new.');
  setLanguage('en');
  expect(failureText('Could not write split PDF: Permission denied')).toBe(
    'A part of the document could not be saved: you have no permission',
  );
  setLanguage('sr');
});

it('has no text that the native code does not know', () => {
  const all = [...sentences];
  const unknown = knownFailures
    .filter(([english]) => !all.some((text) => matchTemplate(text, english)))
    .map(([english]) => english);
  expect(unknown.sort()).toEqual(Object.keys(systemTexts).sort());
});
