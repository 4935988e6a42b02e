import { signal } from '@preact/signals';

export type Language = 'en' | 'sr';

const storageKey = 'language';

function preferredLanguage(): Language {
  const stored = localStorage.getItem(storageKey);
  if (stored === 'en' || stored === 'sr') return stored;
  return navigator.language.startsWith('sr') ? 'sr' : 'en';
}

export const language = signal<Language>(preferredLanguage());

export function setLanguage(value: Language) {
  localStorage.setItem(storageKey, value);
  language.value = value;
}

language.subscribe((value) => {
  document.documentElement.lang = value === 'sr' ? 'sr-Latn' : 'en';
});

type Both<Text> = readonly [english: Text, serbian: Text];
type Entry = Both<unknown> | ((...values: never[]) => Both<unknown>) | Entries;
interface Entries {
  [name: string]: Entry;
}
type InUse<Given> = Given extends Both<infer Text>
  ? Text
  : Given extends (...values: infer Values) => Both<infer Text>
    ? (...values: Values) => Text
    : { [Name in keyof Given]: InUse<Given[Name]> };

/** What the whole window says in the same words. */
const common = {
  open: ['Open', 'Otvori'],
  close: ['Close', 'Zatvori'],
  save: ['Save', 'Sačuvaj'],
  saveAs: ['Save as…', 'Sačuvaj kao…'],
  cancel: ['Cancel', 'Odustani'],
  done: ['Done', 'Gotovo'],
  delete: ['Delete', 'Obriši'],
  duplicate: ['Duplicate', 'Udvostruči'],
  show: ['Show', 'Prikaži'],
  showInFolder: ['Show in folder', 'Prikaži u fascikli'],
  tools: ['Tools', 'Alati'],
  colour: ['Colour', 'Boja'],
  password: ['Password', 'Lozinka'],
  page: (number: number) => [`Page ${number}`, `Strana ${number}`],
  allPages: ['All pages', 'Sve strane'],
  address: ['Address', 'Adresa'],
  colours: ['Colours', 'Boje'],
  create: ['Create', 'Napravi'],
  left: ['Left', 'Levo'],
  right: ['Right', 'Desno'],
  matchCase: ['Match case', 'Velika i mala slova'],
  wholeWord: ['Whole words', 'Cele reči'],
  nextPage: ['Next page', 'Sledeća strana'],
  previousPage: ['Previous page', 'Prethodna strana'],
  opacity: ['Opacity, %', 'Vidljivost, %'],
  pages: ['Pages', 'Strane'],
  paper: ['Paper', 'Papir'],
  remove: ['Remove', 'Ukloni'],
  replace: ['Replace', 'Zameni'],
  resolution: ['Resolution', 'Rezolucija'],
  untitled: ['Untitled', 'Bez naslova'],
} satisfies Entries;

/**
 * Texts in both languages, and beside them those that all have in common. The function returned gives
 * those of the language in use; a component that calls it is drawn again when the language changes.
 */
export function texts<Given extends Entries>(own: Given) {
  const both = { ...common, ...own };
  type All = InUse<Omit<typeof common, keyof Given> & Given>;
  const [english, serbian] = [inOne(both, 0), inOne(both, 1)] as All[];
  return () => (language.value === 'sr' ? serbian : english)!;
}

function inOne(entry: Entry, index: 0 | 1): unknown {
  if (typeof entry === 'function') return (...values: never[]) => entry(...values)[index];
  if (entry instanceof Array) return entry[index];
  return Object.fromEntries(Object.entries(entry).map(([name, one]) => [name, inOne(one, index)]));
}

/** Serbian has three forms: 1 (also 21, 31) strana, 2 to 4 strane, all others strana. */
export function serbianCount(count: number, one: string, few: string, many: string) {
  const last = count % 10;
  const teen = Math.floor(count / 10) % 10 === 1;
  if (last === 1 && !teen) return `${count} ${one}`;
  if (last >= 2 && last <= 4 && !teen) return `${count} ${few}`;
  return `${count} ${many}`;
}

export function englishCount(count: number, one: string, many = `${one}s`) {
  return `${count} ${count === 1 ? one : many}`;
}

/** What is not the window's own words, as each language marks that. */
export const inQuotes = (words: string) => (language.value === 'sr' ? `„${words}“` : `“${words}”`);

export function formatNumber(value: number, digits = 0) {
  return value.toLocaleString(language.value === 'sr' ? 'sr-Latn-RS' : 'en', {
    maximumFractionDigits: digits,
  });
}

export function formatBytes(bytes: number) {
  if (bytes < 1000) return `${bytes} B`;
  const units = ['kB', 'MB', 'GB'];
  const power = Math.min(Math.floor(Math.log10(bytes) / 3), units.length);
  return `${formatNumber(bytes / 1000 ** power, 1)} ${units[power - 1]}`;
}
